// What the home page consists of. Phones cache it, and the server keeps the same data ready for new phones.

export type WidgetKind =
  | 'services'
  | 'categories'
  | 'brands'
  | 'bannerSlider'
  | 'productCarousel'
  | 'productList'
  | 'imagesBanner'
  | 'video'
  | 'imageBlock'
  | 'textBlock'
  | 'form'
  | 'document'
  | 'vendors';

/** A section of a page, a product or a vendor: a widget and how it is shown. */
export interface PageSection {
  type: WidgetKind;
  widgetID: string;
  /** The heading; empty for none. */
  sectionName: string;
  /** Where the section is shown. This app shows "app" and "all"; other values are for the store's other channels. */
  location?: string;
  /** The regions in which the section is shown. */
  regionId?: string[];
}

/** A page, `pages/{id}`; `homepage` is the storefront home. */
export interface WidgetPage {
  name?: string;
  sections?: PageSection[];
}

/**
 * Whether a record is shown in a region: its own `regionId` has to list that region. If the region is empty, all records are
 * shown.
 */
export const isForRegion = (record: { regionId?: string[] }, regionId: string): boolean =>
  !regionId || (record.regionId?.includes(regionId) ?? false);

/** The sections of a page that this app shows. */
export const visibleSections = ({ sections = [] }: WidgetPage, regionId: string): PageSection[] =>
  sections.filter(
    (section) =>
      (section.location === 'app' || section.location === 'all') && isForRegion(section, regionId),
  );

/** Filters and sort order of a widget's subcollections, such as `widgets/{id}/products`. */
export const widgetListQueries: Record<
  string,
  {
    where: [field: string, operator: '==', value: unknown][];
    orderBy: [field: string, direction: 'desc'][];
  }
> = {
  products: { where: [['data.status', '==', true]], orderBy: [['sortedAt', 'desc']] },
  slides: { where: [['active', '==', true]], orderBy: [['createdAt', 'desc']] },
};

const listByWidgetKind: Partial<Record<WidgetKind, keyof typeof widgetListQueries>> = {
  bannerSlider: 'slides',
  imagesBanner: 'slides',
  productCarousel: 'products',
  productList: 'products',
};

/** Returns the path of the records that a section reads first: the list below its widget, or else the widget itself. */
export function sectionRecordsPath({ type, widgetID }: PageSection): string {
  const list = listByWidgetKind[type];
  return `widgets/${widgetID}${list ? `/${list}` : ''}`;
}

/** The fields in which a widget lists the IDs of the records that it shows, by collection. */
export const idFieldByListType = {
  categories: 'categoryList',
  brands: 'brandList',
  services: 'serviceList',
} as const;

/** The document with the pop-up that greets customers on the home page. */
export const popupPath = 'features/promoPopup';

/** The document that says when each record was last changed. */
export const changesPath = 'settings/changes';

/** The document with the home page's data, which new phones read instead of many single records. */
export const homeRecordPath = 'settings/home';

/** A timestamp of the database, as the server or a client reads it. */
type Time = Date | { toMillis(): number };

/**
 * Returns a marker that differs as soon as a record has changed and has to be read again. It also differs every week, because the
 * list of changes may have gaps.
 */
export function changeMarkerOf(changes: Record<string, Time>, path: string, now: Date): string {
  // Some collections have a single entry for all their records, under the collection's name.
  const time = changes[path] ?? changes[path.split('/')[0]!] ?? new Date(0);
  const week = Math.floor(now.getTime() / 6048e5);
  // Phones read times with microseconds, the server without them.
  const milliseconds = 'toMillis' in time ? Math.floor(time.toMillis()) : time.getTime();
  return `${milliseconds} ${week}`;
}

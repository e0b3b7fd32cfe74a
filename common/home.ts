// What the home page is made of. Phones remember it, and the store keeps the same for new ones.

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

/** One section of a page, a product or a vendor: a widget and how it is drawn. */
export interface PageSection {
  type: WidgetKind;
  widgetID: string;
  /** Its heading; empty for none. */
  sectionName: string;
  /** "app" or "all"; others are for the store's other places. */
  location?: string;
  /** The regions that show it. */
  regionId?: string[];
}

/** A page, `pages/{id}`; `homepage` is the storefront home. */
export interface WidgetPage {
  name?: string;
  sections?: PageSection[];
}

/** Customers of a region see only what names it; an empty region sets no limit. */
export const isForRegion = (record: { regionId?: string[] }, regionId: string): boolean =>
  !regionId || (record.regionId?.includes(regionId) ?? false);

/** The sections of a page that this app shows. */
export const visibleSections = ({ sections = [] }: WidgetPage, regionId: string): PageSection[] =>
  sections.filter(
    (section) =>
      (section.location === 'app' || section.location === 'all') && isForRegion(section, regionId),
  );

/** What is shown of the lists below a widget, and in which order. */
export const widgetLists: Record<
  string,
  {
    where: [field: string, operator: '==', value: unknown][];
    orderBy: [field: string, direction: 'desc'][];
  }
> = {
  products: { where: [['data.status', '==', true]], orderBy: [['sortedAt', 'desc']] },
  slides: { where: [['active', '==', true]], orderBy: [['createdAt', 'desc']] },
};

const listOf: Partial<Record<WidgetKind, keyof typeof widgetLists>> = {
  bannerSlider: 'slides',
  imagesBanner: 'slides',
  productCarousel: 'products',
  productList: 'products',
};

/** The path of what a section reads first: the list below its widget, or else the widget itself. */
export function firstRecordsPath({ type, widgetID }: PageSection): string {
  const list = listOf[type];
  return `widgets/${widgetID}${list ? `/${list}` : ''}`;
}

/** The fields in which widgets name the records that they show, by collection. */
export const idListFields = {
  categories: 'categoryList',
  brands: 'brandList',
  services: 'serviceList',
} as const;

/** Tells when each of the records was changed last. */
export const changesPath = 'settings/changes';

/** Holds what phones remember of the home, for those that are new. */
export const homePath = 'settings/home';

/** A time of the database, as the store or a phone knows it. */
type Time = Date | { toMillis(): number };

/**
 * When a record was changed last, by the store's list of changes: when this differs from what it was, the record is read
 * again. The list may lack a change, so once a week all is read.
 */
export function lastChangeOf(changes: Record<string, Time>, path: string, now: Date): string {
  // Some collections count as one.
  const time = changes[path] ?? changes[path.split('/')[0]!] ?? new Date(0);
  const week = Math.floor(now.getTime() / 6048e5);
  return `${'toMillis' in time ? time.toMillis() : time.getTime()} ${week}`;
}

import {
  type Firestore,
  type Query,
  type QueryConstraint,
  collection,
  orderBy,
  query,
  where,
} from 'firebase/firestore';
import type { PageSection, WidgetKind } from './widget';

/** The others are read when somebody scrolls to them. */
export const nearSections = 12;

/** Tells when each of the records was changed last. */
export const changesPath = 'settings/changes';

/** What is shown of the lists below a widget, and in which order. */
const lists: Record<string, QueryConstraint[]> = {
  products: [where('data.status', '==', true), orderBy('sortedAt', 'desc')],
  slides: [where('active', '==', true), orderBy('createdAt', 'desc')],
};

const listOf: Partial<Record<WidgetKind, keyof typeof lists>> = {
  bannerSlider: 'slides',
  imagesBanner: 'slides',
  productCarousel: 'products',
  productList: 'products',
};

/** The path of what a section reads first: the list below its widget, or else the widget itself. */
export function firstRecords({ type, widgetID }: PageSection): string {
  const list = listOf[type];
  return `widgets/${widgetID}${list ? `/${list}` : ''}`;
}

/** The list at this path; nothing when a document stands there. */
export function listAt(db: Firestore, path: string): Query | undefined {
  const [, , list] = path.split('/');
  return list ? query(collection(db, path), ...lists[list]) : undefined;
}

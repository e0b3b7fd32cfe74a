import type { Environment } from '../../../environments/environment';
import type { StoreSettings } from '../../settings/store-settings';

/** What decides which rows the menu has. */
export interface MenuFacts {
  environment: Environment;
  isSignedIn: boolean;
  /** The store's administrator, not one of its managers. */
  isAdmin: boolean;
  /** Whether this member of the staff may open a screen. */
  mayOpen: (screen: string) => boolean;
  shop: StoreSettings;
  shopName: string;
  /** What the store has switched on, or this person still needs. */
  has: Partial<Record<StoreFeature, boolean>>;
}

export type StoreFeature =
  | 'appUrl'
  | 'appointments'
  | 'parcels'
  | 'questions'
  | 'referral'
  | 'services'
  | 'subscriptions'
  | 'wallet';

/** What a row does that doesn't simply open a screen. */
export type MenuAction = 'call' | 'chat' | 'contact' | 'scan' | 'share';

/** A row of the side menu. It leads to a screen, does something, or folds out more rows. */
export interface MenuEntry {
  label: string;
  /** Stands in the label: the store's own word. */
  name?: string;
  icon?: string;
  /** The icon's name in the store's own set, a class for its style sheets. */
  glyph?: string;
  /** The row is there once the app has this screen. */
  route?: string;
  /** In place of opening the screen. */
  action?: MenuAction;
  below?: MenuEntry[];
  /** Carries the number of unread messages. */
  isChat?: boolean;
  /** The categories and brands stand here. */
  isCatalogue?: boolean;
  /** Whether the row is on offer now; it is when nothing is said. */
  when?: boolean;
}

/** Rows that belong together. */
export type MenuGroup = MenuEntry[];

/** A screen to open, and what it is told. */
export interface MenuTarget {
  route: unknown[];
  state: object;
}

/** The last word of a route names its screen, for managers' permissions too. */
export const screenNameOf = (route: string): string => route.slice(route.lastIndexOf('/') + 1);

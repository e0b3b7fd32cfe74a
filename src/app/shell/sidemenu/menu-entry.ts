/** A row of the side menu. It leads to a screen, does something, or folds out more rows. */
export interface MenuEntry {
  label: string;
  /** Follows the label: the store's own word. */
  name?: string;
  icon?: string;
  /** The icon's name in the store's own set, a class for its style sheets. */
  glyph?: string;
  /** The row is there once the app has this screen. */
  route?: string;
  /** In place of opening the screen. */
  tap?: () => unknown;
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

/** The last word of a route names its screen, for managers' permissions too. */
export const screenOf = (route: string): string => route.slice(route.lastIndexOf('/') + 1);

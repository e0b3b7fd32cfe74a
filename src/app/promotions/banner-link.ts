const kinds = [
  'none',
  'product',
  'category',
  'brand',
  'search',
  'service',
  'refer_and_earn',
  'membership',
  'page',
] as const;

export type LinkKind = (typeof kinds)[number];

/** Where a tap on a banner, pop-up, offer, slide or push notice leads. */
export interface BannerLink {
  /** The kind, or its text in the language of whoever made the link: read it with `linkKind`. */
  type: string;
  /** The target's document; empty for a search. */
  id: string;
  /** The target's name, or the text to search for. */
  name: string;
  /** The category is shown through its subcategories. */
  isSubcategories?: boolean;
  /** The whole service, as its request form takes it. */
  serviceData?: object;
}

/** `texts` are the kinds' labels in the present language. A text that is no kind leads nowhere. */
export const linkKind = ({ type }: BannerLink, texts: Record<string, string>): LinkKind =>
  kinds.find((kind) => type === texts[kind] || kind === type.toLowerCase().replaceAll(' ', '_')) ??
  'none';

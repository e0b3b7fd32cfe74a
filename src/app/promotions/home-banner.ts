import type { BannerLink } from '../page-records/banner-link';

/** A slide of the storefront home, `features/banners/images/image{n}`. */
export interface HomeBanner {
  /** Customers see it. */
  active: boolean;
  /** The picture's address; empty for none. */
  org: string;
  link: BannerLink;
  /** The form that added it, which may not have heard of it. */
  form?: string;
}

/** Older ones lack some fields, and a new picture's address comes some seconds after the save. */
export type StoredBanner = Partial<HomeBanner> & { id: string };

/** Its place among the slides. */
export const bannerIndex = ({ id }: StoredBanner): number => Number(id.replace('image', ''));

export const sortBanners = (banners: StoredBanner[]): StoredBanner[] =>
  banners.toSorted((one, other) => bannerIndex(one) - bannerIndex(other));

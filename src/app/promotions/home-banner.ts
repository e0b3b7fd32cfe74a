import type { BannerLink } from '../page-records/banner-link';

/** A slide of the home page, `features/banners/images/image{n}`. */
export interface HomeBanner {
  /** Whether customers see the slide. */
  active: boolean;
  /** The picture's URL; empty for none. */
  org: string;
  link: BannerLink;
  /**
   * Id of the form that added the slide. If the response got lost, the next try finds its slide by this id instead of adding
   * another.
   */
  form?: string;
}

/** Fields may be missing: imported slides lack some, and the URL of a new picture is added some seconds after saving. */
export type StoredBanner = Partial<HomeBanner> & { id: string };

/** Returns the slide's number, which is its position. */
export const bannerIndex = ({ id }: StoredBanner): number => Number(id.replace('image', ''));

export const sortBanners = (banners: StoredBanner[]): StoredBanner[] =>
  banners.toSorted((one, other) => bannerIndex(one) - bannerIndex(other));

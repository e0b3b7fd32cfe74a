import type { StoredImage } from '../core/forms/image-upload';
import type { BannerLink } from '../page-records/banner-link';

/** The picture that greets customers once a run, `features/promoPopup`. */
export interface PromoPopup {
  active: boolean;
  /** While it is edited, `url` may be a new picture's data URL; empty for none. */
  banner: StoredImage;
  link: BannerLink;
}

/** The video on the storefront home, `features/promoVideo`. */
export interface PromoVideo {
  active: boolean;
  /** Its cover; as with the pop-up, `url` may be a new picture's data URL. */
  thumbnail: StoredImage;
  /** On YouTube. */
  videoId: string;
}

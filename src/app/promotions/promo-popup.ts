import type { StoredImage } from '../core/forms/image-upload';
import type { BannerLink } from '../page-records/banner-link';

/** The pop-up that customers see once per start of the app, `features/promoPopup`. */
export interface PromoPopup {
  active: boolean;
  /** `url` is empty if there is no picture, and a data URL while a new one is being edited. */
  banner: StoredImage;
  link: BannerLink;
}

/** The video on the home page, `features/promoVideo`. */
export interface PromoVideo {
  active: boolean;
  /** The cover picture. While a new one is being edited, `url` is a data URL. */
  thumbnail: StoredImage;
  /** Id of the video on YouTube. */
  videoId: string;
}

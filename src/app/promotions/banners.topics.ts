import type { HomeBanner, StoredBanner } from './home-banner';

declare global {
  interface BusTopics {
    'banners:getBanners': [];
    'banners:publishBanners': [banners: StoredBanner[]];
    'banners:getSubscribedBanners': [];
    /** Again after each change, for the rest of the run. */
    'banners:publishSubscribedBanners': [banners: StoredBanner[]];

    'banners:getBannersActiveStatus': [];
    'banners:publishBannersActiveStatus': [feature?: { isActive: boolean }];
    'banners:changeBannersStatus': [isActive: boolean];
    'banners:changeBannersStatusSuccess': [];

    /** With the banner as it was opened, only what was changed since is written. */
    'banners:saveBanner': [banner: HomeBanner, index: number, opened?: HomeBanner];
    'banners:saveBannerSuccess': [];
    'banners:removeBanner': [index: number];
    'banners:removeBannerSuccess': [];
    /** A banner or the switch couldn't be written. */
    'banners:changeFailure': [];
  }
}

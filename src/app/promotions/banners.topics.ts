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

    'banners:saveBanner': [banner: HomeBanner, index: number];
    'banners:saveBannerSuccess': [];
    'banners:removeBanner': [index: number];
    'banners:removeBannerSuccess': [];
    /** A banner or the switch couldn't be written. */
    'banners:changeFailure': [];
  }
}

import type { StoredImage } from '../core/image-upload';
import type { Brand, NewBrand } from './brand';

declare global {
  interface BusTopics {
    'brands:getAllBrandsForAdmin': [];
    /** Again after each change, until "brands:removeBrandsSubs". */
    'brands:publishAllBrandsForAdmin': [brands: Brand[]];
    'brands:noBrandAvailableForAdmin': [];
    'brands:removeBrandsSubs': [];

    'brands:getAllBrandsForUser': [];
    'brands:publishAllBrandsForUser': [brands: Brand[]];
    'brands:noBrandAvailableForUser': [];

    /** A new picture's `url` is a data URL; a stored one comes as it was read. The id of a new brand is empty. */
    'brands:saveBrand': [
      brand: NewBrand,
      images: StoredImage[],
      banners: StoredImage[],
      id: string,
    ];
    'brands:saveBrandSuccess': [];
    'brands:deleteBrand': [id: string];
    'brands:deleteBrandSuccess': [];

    'brands:getBrandsBanner': [id: string];
    'brands:publishBrandsBanner': [banner: Brand['banner']];
  }
}

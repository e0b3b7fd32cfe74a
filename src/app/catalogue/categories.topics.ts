import type { CategoryImageUpload } from '../core/image-upload';
import type { Category, NewCategory, NewSubcategory, Subcategory } from './category';

declare global {
  interface BusTopics {
    'product:addCategory': [
      category: NewCategory,
      images: CategoryImageUpload[],
      banners: CategoryImageUpload[],
    ];
    'product:addCategorySuccess': [];
    'product:editCategory': [
      category: Category,
      images: CategoryImageUpload[],
      status: boolean,
      banners: CategoryImageUpload[],
    ];
    'product:editCategorySuccess': [];
    'product:editCategoryFailure': [];
    'product:deleteCategory': [id: string];
    'product:deleteCategorySuccess': [];
    'product:deleteCategoryFailure': [];

    'product:getAllCategories': [];
    'product:publishAllCategoriesForAdmin': [categories: Category[]];
    'product:getAllCategoriesForShop': [];
    'product:publishAllCategoriesForShop': [categories: Category[]];
    /** For customers only: there may be hidden ones. */
    'product:noCategoryAvailable': [audience?: 'customers'];

    'product:addSubcategory': [
      subcategory: NewSubcategory,
      images: CategoryImageUpload[],
      categoryId: string,
      banners: CategoryImageUpload[],
    ];
    'product:addSubcategorySuccess': [];
    'product:editSubcategory': [
      subcategory: Partial<Subcategory>,
      images: CategoryImageUpload[],
      subcategoryId: string,
      categoryId: string,
      banners: CategoryImageUpload[],
    ];
    'product:editSubcategorySuccess': [];
    'product:deleteSubcategorySuccess': [];

    'product:getSubcategories': [categoryId: string];
    'product:publishSubcategories': [subcategories: Subcategory[]];
    'product:noSubcategories': [];
    'product:getSubcategoriesForUser': [categoryId: string];
    'product:publishSubcategoriesForUser': [subcategories: Subcategory[]];
    'product:noSubcategoriesForUser': [];
  }
}

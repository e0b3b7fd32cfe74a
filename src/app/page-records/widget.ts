import type { Moment } from '../core/dates';
import type { StoredImage } from '../core/image-upload';
import type { BannerLink } from './banner-link';

export type WidgetKind =
  | 'services'
  | 'categories'
  | 'brands'
  | 'bannerSlider'
  | 'productCarousel'
  | 'productList'
  | 'imagesBanner'
  | 'video'
  | 'imageBlock'
  | 'textBlock'
  | 'form'
  | 'document'
  | 'vendors';

/** One section of a page, a product or a vendor: a widget and how it is drawn. */
export interface PageSection {
  type: WidgetKind;
  widgetID: string;
  /** Its heading; empty for none. */
  sectionName: string;
  /** "app" or "all"; others are for the store's other places. */
  location?: string;
  /** The regions that show it. */
  regionId?: string[];
}

/** A page, `pages/{id}`; `homepage` is the storefront home. */
export interface WidgetPage {
  name?: string;
  sections?: PageSection[];
}

/** A picture with its small copy. */
export interface WidgetPicture {
  org: string;
  mob?: string;
}

export interface FormField {
  /** Its caption, and the key of its answer. */
  name: string;
  /** "document" takes a file; a field without a type takes a text. */
  type?: 'text' | 'email' | 'number' | 'date' | 'textarea' | 'select' | 'document';
  required: boolean;
  options: string[];
}

/** A widget's settings, `widgets/{id}`: each kind has its own. */
export interface Widget {
  // ids of what it shows
  categoryList?: string[];
  brandList?: string[];
  serviceList?: string[];
  vendorsList?: string[];

  // texts (HTML), pictures, videos and documents
  description?: string;
  coverImage?: WidgetPicture;
  /** On YouTube. */
  videoID?: string;
  btnTxt?: string;
  pdfUrl?: string;

  // forms
  formTitle?: string;
  banner?: Partial<StoredImage>;
  fields?: FormField[];
  /** One person may send it several times. */
  allowMultiple?: boolean;
}

/** A picture of a banner widget, `widgets/{id}/slides/{slideId}`. */
export interface WidgetSlide {
  active: boolean;
  createdAt: Moment;
  image: WidgetPicture;
  link: BannerLink;
}

/** A person's answers to a form, by field; a file's answer is its data URL, once stored its address. */
export interface FormSubmission {
  userId: string;
  widgetID: string;
  formData: Record<string, unknown>;
}

/** Customers of a region see only what names it; an empty region sets no limit. */
export const isForRegion = (record: { regionId?: string[] }, regionId: string): boolean =>
  !regionId || (record.regionId?.includes(regionId) ?? false);

/** The sections of a page that this app shows. */
export const shownSections = ({ sections = [] }: WidgetPage, regionId: string): PageSection[] =>
  sections.filter(
    (section) =>
      (section.location === 'app' || section.location === 'all') && isForRegion(section, regionId),
  );

import type { Moment } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { BannerLink } from './banner-link';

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

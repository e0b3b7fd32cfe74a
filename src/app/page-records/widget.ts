import type { DateLike } from '../core/language/dates';
import type { StoredImage } from '../core/forms/image-upload';
import type { BannerLink } from './banner-link';

/** A picture and its thumbnail. */
export interface WidgetPicture {
  org: string;
  mob?: string;
}

export interface FormField {
  /** The field's caption, which is also its key in `FormSubmission.formData`. */
  name: string;
  /** "document" is a file upload. The default is "text". */
  type?: 'text' | 'email' | 'number' | 'date' | 'textarea' | 'select' | 'document';
  required: boolean;
  options: string[];
}

/** A widget's settings, `widgets/{id}`. Each kind of widget uses some of these fields. */
export interface Widget {
  // ids of the records that the widget shows
  categoryList?: string[];
  brandList?: string[];
  serviceList?: string[];
  vendorsList?: string[];

  // texts (HTML), pictures, videos and documents
  description?: string;
  coverImage?: WidgetPicture;
  /** Id of the video on YouTube. */
  videoID?: string;
  btnTxt?: string;
  pdfUrl?: string;

  // forms
  formTitle?: string;
  banner?: Partial<StoredImage>;
  fields?: FormField[];
  /** Whether a user may send the form several times. */
  allowMultiple?: boolean;
}

/** A picture of a banner widget, `widgets/{id}/slides/{slideId}`. */
export interface WidgetSlide {
  active: boolean;
  createdAt: DateLike;
  image: WidgetPicture;
  link: BannerLink;
}

/** A user's answers to a form, by field name. A file is a data URL until it is uploaded, then its URL. */
export interface FormSubmission {
  userId: string;
  widgetID: string;
  formData: Record<string, unknown>;
}

/** A product's new picture on its way to the store. */
export interface ImageUpload {
  /** A JPEG data URL. */
  base64Img: string;
  /** This one becomes the picture of the product's cards. */
  cover: boolean;
  /** In kilobytes. */
  size: number;
}

/** A category's new picture or banner; screens hand over a list of one or none. */
export interface CategoryImageUpload {
  /** A JPEG data URL. */
  imgData: string;
  /** In kilobytes. */
  imgSize: number;
}

/** What a category's form hands over for one picture: nothing for a stored one, or for none. */
export const newUploads = (picture: string): CategoryImageUpload[] =>
  picture.startsWith('data:') ? [{ imgData: picture, imgSize: calculateImageSize(picture) }] : [];

/** A picture in a list that may hold stored ones too: a data URL when new, else its address. */
export interface AddressImageUpload {
  url: string;
  /** In kilobytes; only chat pictures carry it. */
  size?: number;
}

/** A stored picture with the small copies that the store makes of it some seconds later. */
export interface StoredImage {
  url: string;
  /** For cards. */
  mob?: string;
  /** For rows and narrow screens. */
  thumb?: string;
}

const placeholder = 'assets/img/placeholder-img.jpg';

/** Stands where a record has no picture. */
export const placeholderImage: Required<StoredImage> = {
  url: placeholder,
  mob: placeholder,
  thumb: placeholder,
};

/** The size of a data URL's picture in kilobytes of 1000 bytes. */
export function calculateImageSize(dataUrl: string): number {
  const data = dataUrl.slice(dataUrl.indexOf(',') + 1);
  const padding = /=*$/.exec(data)![0].length;
  return ((data.length / 4) * 3 - padding) / 1000;
}

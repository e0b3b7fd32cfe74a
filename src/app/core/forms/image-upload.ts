import type { Picture } from '../../../../common/records.ts';

/** A new picture of a product that isn't uploaded yet. */
export interface ImageUpload {
  /** A JPEG data URL. */
  base64Img: string;
  /** Whether product cards show this picture. */
  cover: boolean;
  /** In kilobytes. */
  size: number;
}

/** A picture in a list of new and stored ones. `url` is the data URL of a new picture, or the address of a stored one. */
export interface MessagePicture {
  url: string;
  /** In kilobytes. Only pictures in chats have it. */
  size?: number;
}

export type StoredImage = Picture;

/**
 * Whether a picture is safe to show. SVGs aren't, because drawing one can keep the phone busy for minutes. Customers can't upload
 * an SVG, but a record that they write may contain one as a data URL.
 */
const isSafePicture = (address: unknown) =>
  typeof address === 'string' && !/^\s*data:image\/svg/i.test(address);

/**
 * Returns the pictures that are safe to show. Use it for lists that customers have written, because these may contain anything.
 */
export const filterSafePictures = <Picture extends Partial<StoredImage>>(
  list: Picture[] | undefined,
) =>
  Array.isArray(list)
    ? list.filter(
        (picture) =>
          isSafePicture(picture?.url) &&
          [picture.mob, picture.thumb].every((copy) => !copy || isSafePicture(copy)),
      )
    : [];

const placeholder = 'assets/img/placeholder-img.jpg';

/** The two pictures in the form of a brand or category. Each is an address, the data URL of a new picture, or empty. */
export interface FormPictures {
  image: string;
  banner: string;
}

export const isNewPicture = (picture: string): boolean => picture.startsWith('data:');

/**
 * Returns the picture fields that a save has to write: only those of removed pictures. The server adds the address of a new
 * picture by itself, some seconds after the upload.
 */
export function removedPictureFields(
  storedRecord: { image?: Partial<StoredImage>; banner?: Partial<StoredImage> } | undefined,
  { image, banner }: FormPictures,
): { image?: object; banner?: object } {
  return {
    ...(storedRecord?.image?.url && !image && { image: {} }),
    ...(storedRecord?.banner?.url && !banner && { banner: {} }),
  };
}

/** Shown for records without a picture. */
export const placeholderImage: Required<StoredImage> = {
  url: placeholder,
  mob: placeholder,
  thumb: placeholder,
};

/**
 * Whether this is a phone, for which the small copies of pictures are good enough. Reads the screen's width, because reading the
 * window's would make the browser lay out the whole page.
 */
export const isSmallScreen = () => screen.width <= 786;

/** Returns the size of a data URL's picture, in kilobytes of 1000 bytes. */
export function calculateImageSize(dataUrl: string): number {
  const data = dataUrl.slice(dataUrl.indexOf(',') + 1);
  const padding = data.length - data.replace(/=+$/, '').length;
  return ((data.length / 4) * 3 - padding) / 1000;
}

import type { Picture } from '../../../../common/records.ts';

/** A product's new picture on its way to the store. */
export interface ImageUpload {
  /** A JPEG data URL. */
  base64Img: string;
  /** This one becomes the picture of the product's cards. */
  cover: boolean;
  /** In kilobytes. */
  size: number;
}

/** A picture in a list that may hold stored ones too: a data URL when new, else its address. */
export interface AddressImageUpload {
  url: string;
  /** In kilobytes; only chat pictures carry it. */
  size?: number;
}

export type StoredImage = Picture;

/** A drawing can keep the phone busy for minutes: the store takes none from customers, but an address can hold one. */
const isPhoto = (address: unknown) =>
  typeof address === 'string' && !/^\s*data:image\/svg/i.test(address);

/** What can be shown of a list that a customer has written, who may have written anything. */
export const validPictures = <Picture extends Partial<StoredImage>>(list: Picture[] | undefined) =>
  Array.isArray(list)
    ? list.filter(
        (one) => isPhoto(one?.url) && [one.mob, one.thumb].every((copy) => !copy || isPhoto(copy)),
      )
    : [];

const placeholder = 'assets/img/placeholder-img.jpg';

/** The two pictures in the form of a brand or category: each an address, a data URL when it is new, or empty. */
export interface FormPictures {
  image: string;
  banner: string;
}

export const isNewPicture = (picture: string): boolean => picture.startsWith('data:');

/**
 * What a save writes of the pictures: only that one was taken away. The store itself puts a new one's address into the
 * record, some seconds later.
 */
export function removedPictureFields(
  opened: { image?: Partial<StoredImage>; banner?: Partial<StoredImage> } | undefined,
  { image, banner }: FormPictures,
): { image?: object; banner?: object } {
  return {
    ...(opened?.image?.url && !image && { image: {} }),
    ...(opened?.banner?.url && !banner && { banner: {} }),
  };
}

/** Stands where a record has no picture. */
export const placeholderImage: Required<StoredImage> = {
  url: placeholder,
  mob: placeholder,
  thumb: placeholder,
};

/**
 * A phone, for which the small copies of pictures are good enough. Who asks for the window's width instead has the whole
 * page laid out for the answer.
 */
export const isSmallScreen = () => screen.width <= 786;

/** The size of a data URL's picture in kilobytes of 1000 bytes. */
export function calculateImageSize(dataUrl: string): number {
  const data = dataUrl.slice(dataUrl.indexOf(',') + 1);
  const padding = /=*$/.exec(data)![0].length;
  return ((data.length / 4) * 3 - padding) / 1000;
}

// Clients load the smallest copy that will do, so every picture gets two beside it.
import sharp from 'sharp';
import type { Host } from './host.ts';
import type { Picture } from '../common/records.ts';
import { createQueue } from './queue.ts';

// A file is what its bytes say, whatever a client calls it: a few lines of a drawing can keep the machine busy for minutes.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({
  operation: ['Jpeg', 'Png', 'Webp', 'Heif', 'Nsgif'].map((kind) => `VipsForeignLoad${kind}`),
});

/** Records hold three addresses for each picture. Those of the app's own names have some 200 letters. */
const LONGEST_ADDRESS = 1000;
/** Clients send pictures of 2 million dots. */
const MOST_DOTS = 50_000_000;
const MOST_SECONDS = 10;

const WIDTHS = { mob: 1000, thumb: 400 };
type Size = keyof typeof WIDTHS;

const copyPath = (path: string, size: Size) => path.replace(/\.[^./]*$/, '') + `_${size}.jpg`;

export const isCopy = (path: string): boolean => /_(mob|thumb)\.jpg$/.test(path);

/** A very large picture takes as much memory as all the rest. */
const oneByOne = createQueue();

/** Stores the copies; nothing when the file is no picture. A drawing is sharp at every size. */
export const makeCopies = (host: Host, path: string) => oneByOne(() => copiesOf(host, path));

async function copiesOf(host: Host, path: string): Promise<Required<Picture> | undefined> {
  const file = await host.files.read(path);
  const url = await host.files.address(path);
  if (!file || !url || url.length > LONGEST_ADDRESS) return undefined;
  if (isDrawing(file)) return { url, mob: url, thumb: url };
  const copy = async (size: Size) => {
    const resized = await sharp(file.bytes, { limitInputPixels: MOST_DOTS })
      .timeout({ seconds: MOST_SECONDS })
      .autoOrient()
      .resize({ width: WIDTHS[size], withoutEnlargement: true })
      .flatten({ background: 'white' })
      .jpeg({ quality: 80, mozjpeg: true })
      .toBuffer();
    return host.files.write(copyPath(path, size), resized, 'image/jpeg');
  };
  try {
    return { url, mob: await copy('mob'), thumb: await copy('thumb') };
  } catch (error) {
    host.log(error, `picture ${path}`);
    return undefined;
  }
}

const isDrawing = ({ contentType }: { contentType: string }) => contentType.startsWith('image/svg');

/** The picture with its copies, once they are made; nothing while they aren't, or for a picture from elsewhere. */
export async function findPictureWithCopies(
  host: Host,
  picture: Picture,
): Promise<Picture | undefined> {
  const path = pathOf(picture.url);
  if (!path) return undefined;
  const [mob, thumb] = await Promise.all([
    host.files.address(copyPath(path, 'mob')),
    host.files.address(copyPath(path, 'thumb')),
  ]);
  if (mob && thumb) return { ...picture, mob, thumb };
  const file = await host.files.read(path);
  return file && isDrawing(file) ? { ...picture, mob: picture.url, thumb: picture.url } : undefined;
}

/** Download addresses name the file behind `/o/`. */
function pathOf(url: string): string | undefined {
  const [, name] = /\/o\/([^?/]+)/.exec(url) ?? [];
  try {
    return name && decodeURIComponent(name);
  } catch {
    return undefined;
  }
}

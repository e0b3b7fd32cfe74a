import { inPhoneApp } from './app';
import { openOutsideApp } from './browser';
import { copyText } from './clipboard';

export interface ShareContent {
  text?: string;
  subject?: string;
  /** The addresses of pictures. */
  pictures?: string[];
  link?: string;
}

/**
 * Opens the share sheet. If the browser has none, it copies the text and returns "clipboard": the caller should then tell the
 * user.
 */
export async function share({
  text,
  subject,
  pictures = [],
  link,
}: ShareContent): Promise<'sheet' | 'clipboard'> {
  const content = { title: subject, text, url: link };
  if (inPhoneApp()) {
    const { Share } = await import('@capacitor/share');
    const files = await savePictureFiles(pictures);
    await ignoreCancellation(Share.share({ ...content, ...(files.length > 0 && { files }) }));
    return 'sheet';
  }
  // Browsers allow sharing and copying only right after a tap, so nothing may be awaited before it.
  if ('share' in navigator) {
    await ignoreCancellation(navigator.share(content));
    return 'sheet';
  }
  await copyText([text, link].filter(Boolean).join('\n'));
  return 'clipboard';
}

/** Ignores the error that comes if the user cancels. */
async function ignoreCancellation(request: Promise<unknown>): Promise<void> {
  try {
    await request;
  } catch (error) {
    if (!/cancel|abort/i.test(String(error))) throw error;
  }
}

/**
 * Shares pictures without a text. Phones don't let apps send them to WhatsApp directly, so the user chooses it in the share
 * sheet.
 */
export async function sharePicturesToWhatsApp(pictures: string[]): Promise<void> {
  if (inPhoneApp()) await share({ pictures });
  else await openOutsideApp(`https://wa.me/?text=${encodeURIComponent(pictures.join('\n'))}`);
}

/** Saves the pictures as files, because the share sheet accepts nothing else. Leaves out those that can't be loaded. */
async function savePictureFiles(pictures: string[]): Promise<string[]> {
  if (pictures.length === 0) return [];
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  const fileWrites = pictures.map(async (picture, index) => {
    const path = `share-${index}.jpg`;
    const data = await readPictureData(picture);
    const { uri } = await Filesystem.writeFile({ path, data, directory: Directory.Cache });
    return uri;
  });
  const results = await Promise.allSettled(fileWrites);
  return results.flatMap((result) => (result.status === 'fulfilled' ? result.value : []));
}

async function readPictureData(picture: string): Promise<string> {
  const { href, origin } = new URL(picture, document.baseURI);
  if (href.startsWith('data:') || origin === location.origin) {
    const { readAsDataUrl } = await import('./files');
    return (await readAsDataUrl(await (await fetch(href)).blob())).replace(/^.*?,/, '');
  }
  // A web page can't read pictures from other servers, but the phone's own HTTP client can.
  const { CapacitorHttp } = await import('@capacitor/core');
  const { data, status } = await CapacitorHttp.get({ url: href, responseType: 'blob' });
  if (status !== 200) throw new Error(`The server of the picture returned status ${status}.`);
  return data;
}

import { inPhoneApp } from './app';
import { openOutside } from './browser';
import { copyText } from './clipboard';

export interface ShareContent {
  text?: string;
  subject?: string;
  /** Picture addresses. */
  pictures?: string[];
  link?: string;
}

/** Opens the share sheet. Where there is none the text goes to the clipboard, which the caller should then say. */
export async function share({
  text,
  subject,
  pictures = [],
  link,
}: ShareContent): Promise<'sheet' | 'clipboard'> {
  const sheet = { title: subject, text, url: link };
  if (inPhoneApp()) {
    const { Share } = await import('@capacitor/share');
    const files = await onPhone(pictures);
    await unlessCancelled(Share.share({ ...sheet, ...(files.length > 0 && { files }) }));
    return 'sheet';
  }
  // A browser does either only right after the tap.
  if ('share' in navigator) {
    await unlessCancelled(navigator.share(sheet));
    return 'sheet';
  }
  await copyText([text, link].filter(Boolean).join('\n'));
  return 'clipboard';
}

/** Changing one's mind is no failure. */
async function unlessCancelled(sharing: Promise<unknown>): Promise<void> {
  try {
    await sharing;
  } catch (error) {
    if (!/cancel|abort/i.test(String(error))) throw error;
  }
}

/** Pictures only. Phones let no app hand them to WhatsApp directly, so the person picks it in the share sheet. */
export async function sharePicturesToWhatsApp(pictures: string[]): Promise<void> {
  if (inPhoneApp()) await share({ pictures });
  else await openOutside(`https://wa.me/?text=${encodeURIComponent(pictures.join('\n'))}`);
}

/** The share sheet takes files only; a picture that can't be had is left out. */
async function onPhone(pictures: string[]): Promise<string[]> {
  if (pictures.length === 0) return [];
  const { Directory, Filesystem } = await import('@capacitor/filesystem');
  const saved = pictures.map(async (picture, index) => {
    const path = `share-${index}.jpg`;
    const data = await content(picture);
    const { uri } = await Filesystem.writeFile({ path, data, directory: Directory.Cache });
    return uri;
  });
  const answers = await Promise.allSettled(saved);
  return answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []));
}

async function content(picture: string): Promise<string> {
  const { href, origin } = new URL(picture, document.baseURI);
  if (href.startsWith('data:') || origin === location.origin) {
    const { readAsDataUrl } = await import('./files');
    return (await readAsDataUrl(await (await fetch(href)).blob())).replace(/^.*?,/, '');
  }
  // The phone's own client may read from other hosts, which a page may not.
  const { CapacitorHttp } = await import('@capacitor/core');
  const { data, status } = await CapacitorHttp.get({ url: href, responseType: 'blob' });
  if (status !== 200) throw new Error(`The picture answered ${status}.`);
  return data;
}

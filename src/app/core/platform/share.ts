import { inPhoneApp } from './app';
import { openOutside } from './browser';

export interface Shared {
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
}: Shared): Promise<'sheet' | 'clipboard'> {
  const { Share } = await import('@capacitor/share');
  if (!(await Share.canShare()).value) {
    const { copyText } = await import('./clipboard');
    await copyText([text, link].filter(Boolean).join('\n'));
    return 'clipboard';
  }
  const files = inPhoneApp() ? await onPhone(pictures) : [];
  try {
    await Share.share({ title: subject, text, url: link, ...(files.length > 0 && { files }) });
  } catch (error) {
    // Changing one's mind is no failure.
    if (!/cancel|abort/i.test(String(error))) throw error;
  }
  return 'sheet';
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

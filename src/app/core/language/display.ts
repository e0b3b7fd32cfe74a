import { showDate, timeOn } from './dates';

/** "14:30" as "02:30 PM"; a text that is no time stays as it is. */
export const convert24to12 = (time: string): string =>
  showDate(timeOn(new Date(), time), 'time') || time;

/** The text of an HTML description, for places that show it in a line or two. Of vendors' products it may be no text. */
export function removeHtml(html: unknown): string {
  // A blank before each mark, so that the words of two paragraphs don't run together.
  const text = typeof html === 'string' ? html.replaceAll('<', ' <') : '';
  const page = new DOMParser().parseFromString(text, 'text/html');
  return (page.body.textContent ?? '').replace(/\s+/g, ' ').trim();
}

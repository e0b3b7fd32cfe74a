/**
 * Returns the text of an HTML description, for places that show a line or two of it. Vendors' products may have something other
 * than a text there.
 */
export function removeHtml(html: unknown): string {
  // Adds a space before each tag, so that the words of two paragraphs don't run together.
  const text = typeof html === 'string' ? html.replaceAll('<', ' <') : '';
  const htmlDocument = new DOMParser().parseFromString(text, 'text/html');
  return (htmlDocument.body.textContent ?? '').replace(/\s+/g, ' ').trim();
}

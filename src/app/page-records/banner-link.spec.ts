import { type LinkKind, linkKind, linkKindText } from './banner-link';

const german = { none: 'Nichts', product: 'Produkt', refer_and_earn: 'Freunde einladen' };
const kinds: LinkKind[] = ['none', 'product', 'category', 'search', 'refer_and_earn', 'page'];

describe('the kind of a link', () => {
  it.each(kinds)('is recognised by the English text of "%s" in every language', (kind) => {
    expect(linkKind({ type: linkKindText(kind) }, german)).toBe(kind);
  });

  it.each([
    ['Produkt', 'product'],
    ['refer_and_earn', 'refer_and_earn'],
    ['Prodotto', 'none'],
  ])('that is stored as "%s" is "%s"', (type, kind) => {
    expect(linkKind({ type }, german)).toBe(kind);
  });
});

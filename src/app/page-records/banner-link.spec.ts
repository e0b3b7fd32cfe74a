import { type LinkKind, linkKind, linkKindText } from './banner-link';

const german = { none: 'Nichts', product: 'Produkt', refer_and_earn: 'Freunde einladen' };
const kinds: LinkKind[] = ['none', 'product', 'category', 'search', 'refer_and_earn', 'page'];

describe('a link', () => {
  it.each(kinds)('to "%s" leads there in every language', (kind) => {
    expect(linkKind({ type: linkKindText(kind) }, german)).toBe(kind);
  });

  it.each([
    ['Produkt', 'product'],
    ['refer_and_earn', 'refer_and_earn'],
    ['Prodotto', 'none'],
  ])('whose kind is stored as "%s" leads to "%s"', (type, kind) => {
    expect(linkKind({ type }, german)).toBe(kind);
  });
});

import { type LinkKind, linkKind, linkKindText } from './banner-link';

it.each<[string, LinkKind]>([
  [linkKindText('product'), 'product'],
  [linkKindText('refer_and_earn'), 'refer_and_earn'],
  ['refer_and_earn', 'refer_and_earn'],
  ['Prodotto', 'none'],
])('recognises the kind of a link that is stored as "%s"', (type, kind) => {
  expect(linkKind({ type })).toBe(kind);
});

import type { LineRecord } from './records.ts';

/** What was bought: of goods in several colours also which one. */
export const lineName = ({ name, color }: { name?: string; color?: { name?: string } }): string =>
  color?.name ? `${name}, ${color.name}` : (name ?? '');

type Packed = Pick<LineRecord, 'pack' | 'price' | 'quantity'>;

/** All the pieces of a line that is sold by the piece, over its packs. The staff may have counted them anew. */
export function totalPieces({ pack, price, quantity }: Packed): number | undefined {
  if (pack?.variantType !== 'pieces' || !pack.perPcPrice) return undefined;
  return Math.round((price * quantity) / pack.perPcPrice);
}

/** How much each unit of it holds; where the packs differ, all pieces and the packs that they are in. */
export function packText(line: Packed): string | undefined {
  const pieces = totalPieces(line);
  if (!pieces) return line.pack?.weight;
  const inEach = pieces / line.quantity;
  return Number.isInteger(inEach) ? String(inEach) : `${pieces} / ${line.quantity}`;
}

import type { LineRecord } from './records.ts';

/** Returns the product's name, with the colour if it has one. */
export const lineName = ({ name, color }: { name?: string; color?: { name?: string } }): string =>
  color?.name ? `${name}, ${color.name}` : (name ?? '');

type PackedLine = Pick<LineRecord, 'pack' | 'price' | 'quantity'>;

/**
 * Returns how many pieces all packs of a line contain, if it is sold by the piece. The staff may have corrected the count, which
 * changes the price.
 */
export function totalPieces({ pack, price, quantity }: PackedLine): number | undefined {
  if (pack?.variantType !== 'pieces' || !pack.perPcPrice) return undefined;
  return Math.round((price * quantity) / pack.perPcPrice);
}

/**
 * Returns what each unit contains, such as "1 kg" or "6" pieces. If the packs differ, returns all pieces and the number of packs:
 * "11 / 2".
 */
export function packText(line: PackedLine): string | undefined {
  const pieces = totalPieces(line);
  if (!pieces) return line.pack?.weight;
  const piecesPerUnit = pieces / line.quantity;
  return Number.isInteger(piecesPerUnit) ? String(piecesPerUnit) : `${pieces} / ${line.quantity}`;
}

import type { LineRecord } from './records.ts';

/** What was bought: of goods in several colours also which one. */
export const lineName = ({ name, color }: { name?: string; color?: { name?: string } }): string =>
  color?.name ? `${name}, ${color.name}` : (name ?? '');

/** How much each unit of it holds. The staff may have counted its pieces anew. */
export const packText = ({
  pack,
  totalPieces,
}: Pick<LineRecord, 'pack' | 'totalPieces'>): string | undefined =>
  totalPieces ? String(totalPieces) : pack?.weight;

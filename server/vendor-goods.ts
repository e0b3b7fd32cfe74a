// Vendors write the records of their goods themselves. The access rules see to their names, descriptions and pictures, but can't
// look into lists, nor at all fields at once. The rest is seen to here, a moment later.
import { isDeepStrictEqual } from 'node:util';
import type { Picture } from '../common/records.ts';
import type { Fields } from './db.ts';
import type { Host } from './host.ts';
import type { Product } from './records.ts';

interface Shown extends Pick<Product, 'priceList' | 'vendorId'> {
  additionalInfo?: Fields & { sizeChart?: { img?: Partial<Picture> } };
}

/** Without pictures from elsewhere in its rows and its size chart: a drawing could keep each phone busy for minutes. */
export function withOwnPictures<Goods extends Shown>({ files }: Pick<Host, 'files'>, goods: Goods) {
  const { additionalInfo, priceList, vendorId } = goods;
  if (!vendorId) return goods;
  const isOurs = (address: unknown) =>
    !address ||
    files.isOwn(address) ||
    (typeof address === 'string' && address.startsWith('assets/'));
  const isOwn = (picture?: Partial<Picture> | null) =>
    [picture?.url, picture?.mob, picture?.thumb].every(isOurs);
  const rows =
    Array.isArray(priceList) &&
    priceList.map((row) =>
      row?.images ? { ...row, images: [row.images].flat().filter(isOwn) } : row,
    );
  const hasForeignChart = !isOwn(additionalInfo?.sizeChart?.img);
  return {
    ...goods,
    ...(rows && { priceList: rows }),
    ...(hasForeignChart && { additionalInfo: { ...additionalInfo, sizeChart: null } }),
  };
}

/** Everybody's phone reads it: no field may be endless. What the rules have seen to, or the store writes, isn't looked at. */
function isEndless([field, value]: [string, unknown]): boolean {
  if (['prodDesc', 'images', 'options'].includes(field)) return false;
  return JSON.stringify(value).length > (typeof value === 'string' ? 5000 : 100_000);
}

/** Takes out of the record of a product, or of an option, what its vendor may not bring there. */
export const keepInBounds = (host: Host, path: string): Promise<void> =>
  host.db.transaction(async (documents) => {
    const goods = await documents.get<Shown>(path);
    if (!goods?.data.vendorId) return;
    const { additionalInfo, priceList } = withOwnPictures(host, goods.data);
    const changes = Object.entries({ additionalInfo, priceList }).filter(
      ([field, value]) => !isDeepStrictEqual(value, goods.data[field as keyof Shown]),
    );
    const seen = Object.entries({ ...goods.data, ...(Object.fromEntries(changes) as Fields) });
    const kept = seen.filter((entry) => !isEndless(entry));
    if (changes.length > 0 || kept.length < seen.length)
      documents.set(path, Object.fromEntries(kept));
  });

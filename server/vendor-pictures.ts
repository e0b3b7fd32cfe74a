// Vendors write the records of their goods themselves. The access rules see to the pictures there, but can't look into lists.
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

/** Takes them out of the record of a product, or of an option. */
export const keepOwnPictures = (host: Host, path: string): Promise<void> =>
  host.db.transaction(async (documents) => {
    const goods = await documents.get<Shown>(path);
    if (!goods) return;
    const { additionalInfo, priceList } = withOwnPictures(host, goods.data);
    const changes = Object.entries({ additionalInfo, priceList }).filter(
      ([field, value]) => !isDeepStrictEqual(value, goods.data[field as keyof Shown]),
    );
    if (changes.length > 0) documents.update(path, Object.fromEntries(changes));
  });

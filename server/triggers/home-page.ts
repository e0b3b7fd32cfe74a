// Keeps the phones' home pages up to date. Phones cache the page, and `settings/changes` tells them which records to load again.
// New phones read `settings/home`, which is updated after each change.
import { isDeepStrictEqual } from 'node:util';
import { changesPath, popupPath } from '../../common/home.ts';
import { type QueryOptions, arrayRemove, arrayUnion, serverTimestamp } from '../db.ts';
import { homeSettingsNames, updateHomeRecord } from '../home.ts';
import type { Host } from '../host.ts';
import { readFields } from '../records.ts';
import type { Change, Trigger } from './trigger.ts';

async function noteChange({ db }: Host, record: string, { at }: Change): Promise<void> {
  const changeTimes = await readFields<Record<string, Date>>(db, changesPath);
  // Skip writes from before the last note: when a whole list is sorted, one note is enough for all its records.
  if (changeTimes[record] && changeTimes[record] > at) return;
  await db.set(changesPath, { [record]: serverTimestamp() }, { merge: true });
}

const noteDocumentChange = (on: string): Trigger => ({
  on,
  run: (host, change) => noteChange(host, change.path, change),
});

/**
 * Notes a change of any record under the name of its collection. Categories, for instance, can be thousands of records that
 * seldom change, and the list in `settings/changes` has to stay short.
 */
const noteCollectionChange = (collection: string): Trigger => ({
  on: `${collection}/{id}`,
  run: (host, change) => noteChange(host, collection, change),
});

/**
 * Notes a change of a widget's products or slides under the name of the whole list, because phones load the list again as a
 * whole.
 */
const noteListChange = (list: 'products' | 'slides'): Trigger => ({
  on: `widgets/{id}/${list}/{entry}`,
  run: (host, change) => noteChange(host, `widgets/${change.params['id']}/${list}`, change),
});

/** Updates the copy of a product in a widget or in the best sellers. Deletes the copy if the product was deleted. */
const updateProductCopy = (host: Host, path: string, productId = ''): Promise<void> =>
  host.db.transaction(async (documents) => {
    const [copy, currentProduct] = await Promise.all([
      documents.get(path),
      documents.get(`products/${productId}`),
    ]);
    if (!copy) return;
    if (!currentProduct) documents.delete(path);
    else if (!isDeepStrictEqual(copy.data['data'], currentProduct.data)) {
      documents.update(path, { data: currentProduct.data });
    }
  });

const updateProductCopies: Trigger = {
  on: 'products/{id}',
  isParallel: true,
  async run(host, { params: { id = '' } }) {
    const widgetQuery = { where: [['productIds', 'array-contains', id]] } satisfies QueryOptions;
    for (const { path } of await host.db.query('widgets', widgetQuery)) {
      await updateProductCopy(host, `${path}/products/${id}`, id);
    }
    const bestSellerPath = `features/bestsellers/products/${id}`;
    if (await host.db.get(bestSellerPath)) await updateProductCopy(host, bestSellerPath, id);
  },
};

/** Keeps a list of the widget's products, by which `updateProductCopies` finds the copies of a changed product. */
const updateProductIds: Trigger = {
  on: 'widgets/{id}/products/{product}',
  async run(host, { before, after, path, params: { id, product } }) {
    if (Boolean(before) === Boolean(after)) return;
    const productIds = after ? arrayUnion(product) : arrayRemove(product);
    await host.db.set(`widgets/${id}`, { productIds }, { merge: true });
    // The product may have changed before it was in that list.
    if (after) await updateProductCopy(host, path, product);
  },
};

/** Copies the store's default language into the first settings that a new phone reads. */
const copyDefaultLanguage: Trigger = {
  on: 'languages/{id}',
  async run(host, { before, written }) {
    const [wasDefault, isNowDefault] = [before, written].map(
      (language) => language?.data['isDefault'] === true,
    );
    if (wasDefault === isNowDefault) return;
    const defaultLanguageQuery = {
      where: [['isDefault', '==', true]],
      limit: 1,
    } satisfies QueryOptions;
    const [language] = await host.db.query('languages', defaultLanguageQuery);
    if (!language) return;
    const settings = { DEFAULT_APP_LANG: language.id };
    await host.db.set('settings/environment', settings, { merge: true });
  },
};

const refreshHomeRecord: Trigger = { on: changesPath, run: updateHomeRecord };

export const homePageTriggers: Trigger[] = [
  copyDefaultLanguage,
  noteListChange('products'),
  noteListChange('slides'),
  updateProductIds,
  updateProductCopies,
  ...['pages/{id}', 'widgets/{id}', popupPath, ...homeSettingsNames].map(noteDocumentChange),
  ...['categories', 'brands', 'services'].map(noteCollectionChange),
  refreshHomeRecord,
];

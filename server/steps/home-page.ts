// Phones remember their home page. `settings/changes` tells them what of it has changed since, and they ask for that alone.
import { addToList, serverTime, takeFromList } from '../db.ts';
import type { Host } from '../host.ts';
import type { Step } from './step.ts';

const noteChange = (host: Host, record: string): Promise<void> =>
  host.db.set('settings/changes', { [record]: serverTime() }, { merge: true });

const noted = (on: string): Step => ({ on, run: (host, { path }) => noteChange(host, path) });

/** A catalogue may have thousands of these, which seldom change: they count as one, so that the list of changes stays short. */
const notedTogether = (collection: string): Step => ({
  on: `${collection}/{id}`,
  run: (host) => noteChange(host, collection),
});

/** A widget's whole list counts as one record. */
const listed = (list: 'products' | 'slides'): Step => ({
  on: `widgets/{id}/${list}/{entry}`,
  run: (host, { params: { id } }) => noteChange(host, `widgets/${id}/${list}`),
});

/** By its list, a changed product finds its copies. */
const listProducts: Step = {
  on: 'widgets/{id}/products/{entry}',
  async run(host, { before, after, params: { id, entry } }) {
    if (Boolean(before) === Boolean(after)) return;
    const productIds = after ? addToList(entry) : takeFromList(entry);
    await host.db.set(`widgets/${id}`, { productIds }, { merge: true });
  },
};

export const homePageSteps: Step[] = [
  listed('products'),
  listed('slides'),
  listProducts,
  ...['pages/{id}', 'widgets/{id}'].map(noted),
  ...['categories', 'brands', 'services'].map(notedTogether),
];

// Phones remember their home page. `settings/changes` tells them what of it has changed since, and they ask for that alone.
import { addToList, serverTime, takeFromList } from '../db.ts';
import type { Host } from '../host.ts';
import type { Step } from './step.ts';

const noteChange = (host: Host, record: string): Promise<void> =>
  host.db.set('settings/changes', { [record]: serverTime() }, { merge: true });

const noted = (on: string): Step => ({ on, run: (host, { path }) => noteChange(host, path) });

/** A widget's whole list counts as one record. */
const listed: Step = {
  on: 'widgets/{id}/{list}/{entry}',
  async run(host, { before, after, params: { id, list, entry } }) {
    await noteChange(host, `widgets/${id}/${list}`);
    if (list !== 'products' || Boolean(before) === Boolean(after)) return;
    // By these, a changed product finds its copies.
    const productIds = after ? addToList(entry) : takeFromList(entry);
    await host.db.set(`widgets/${id}`, { productIds }, { merge: true });
  },
};

export const homePageSteps: Step[] = [
  listed,
  ...['pages/{id}', 'widgets/{id}', 'categories/{id}', 'brands/{id}', 'services/{id}'].map(noted),
];

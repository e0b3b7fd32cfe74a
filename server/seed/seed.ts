// The sample store: a small shop with people, goods and orders, so that every screen has something to show.
import { readFile } from 'node:fs/promises';
import { isPlainObject } from '../../common/plain-object.ts';
import type { Fields } from '../db.ts';
import type { Host } from '../host.ts';
import { createMissingRecords } from '../owner.ts';
import { bookings } from './bookings.ts';
import { catalogue } from './catalogue.ts';
import { chats } from './chats.ts';
import { coupons } from './coupons.ts';
import { homepage } from './homepage.ts';
import { languages } from './languages.ts';
import { firstRecords } from './first.ts';
import { giveBack, orders } from './orders.ts';
import { ACCOUNTS, people } from './people.ts';
import { Calendar, Drawing, type Records, SAMPLE_ZONE } from './sample.ts';
import { localSearch, settings } from './settings.ts';

/**
 * All documents of the sample store, before its drawings have an address.
 * The second part rests on people and goods of the first.
 */
export function sampleStore(calendar: Calendar, publicAddress: string): Records[] {
  return [
    {
      ...settings(calendar, publicAddress),
      ...languages(calendar),
      ...coupons(calendar),
      ...catalogue(calendar),
      ...homepage(calendar),
      ...people(calendar),
    },
    { ...orders(calendar), ...chats(calendar), ...bookings(calendar) },
  ];
}

/** A store that its owner will set up in the app, as whoever signs in with the number in `OWNER`. */
export async function seedEmpty(host: Host): Promise<void> {
  const records = await firstRecords(new Calendar(host.now(), host.zone), {
    owner: process.env['OWNER'],
  });
  Object.assign(records['settings/environment']!, localSearch(host.publicAddress));
  await createMissingRecords(host, records);
}

/** Fills an empty store. Numbers, totals and the search index follow by the store's own reactions. */
export async function seed(host: Host): Promise<void> {
  const calendar = new Calendar(host.now(), SAMPLE_ZONE);
  const batches = sampleStore(calendar, host.publicAddress);
  const [addresses] = await Promise.all([
    storeDrawings(host, batches),
    ...ACCOUNTS.map((account) => host.accounts.create(account)),
  ]);
  for (const batch of batches) {
    await host.db.transaction(async (documents) => {
      for (const [path, fields] of Object.entries(batch)) {
        documents.set(path, withAddresses(fields, addresses) as Fields);
      }
    });
  }
  const { path, changes } = giveBack(calendar);
  await host.db.update(path, changes);
  // Her marker in `block` has no writer, so the reaction that blocks people leaves it alone.
  await host.accounts.disable('sara');
}

async function storeDrawings(host: Host, batches: Records[]): Promise<Map<string, string>> {
  const drawings = new Map(drawingsIn(batches).map((drawing) => [drawing.path, drawing.art]));
  return new Map(
    await Promise.all(
      [...drawings].map(async ([path, art]) => {
        const isPdf = art.endsWith('.pdf');
        const bytes = await readFile(new URL(`art/${art}${isPdf ? '' : '.svg'}`, import.meta.url));
        const address = await host.files.write(
          path,
          bytes,
          isPdf ? 'application/pdf' : 'image/svg+xml',
        );
        return [path, address] as const;
      }),
    ),
  );
}

export function drawingsIn(value: unknown): Drawing[] {
  if (value instanceof Drawing) return [value];
  return isContainer(value) ? Object.values(value).flatMap(drawingsIn) : [];
}

function withAddresses(value: unknown, addresses: Map<string, string>): unknown {
  if (value instanceof Drawing) return addresses.get(value.path);
  if (Array.isArray(value)) return value.map((item) => withAddresses(item, addresses));
  if (!isContainer(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, withAddresses(item, addresses)]),
  );
}

/** A list or a map, not a date or a position. */
const isContainer = (value: unknown): value is object =>
  Array.isArray(value) || isPlainObject(value);

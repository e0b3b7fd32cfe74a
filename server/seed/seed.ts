// Fills a new store: with sample people, products and orders, so that every screen has something to show, or with almost nothing.
import { readFile } from 'node:fs/promises';
import { isPlainObject } from '../../common/plain-object.ts';
import type { Fields } from '../db.ts';
import type { Host } from '../host.ts';
import { createMissingRecords } from '../owner.ts';
import { bookingRecords } from './bookings.ts';
import { catalogueRecords } from './catalogue.ts';
import { chatRecords } from './chats.ts';
import { couponRecords } from './coupons.ts';
import { homepageRecords } from './homepage.ts';
import { languageRecords } from './languages.ts';
import { createInitialRecords } from './initial-records.ts';
import { orderRecords, returnedOrderChange } from './orders.ts';
import { ACCOUNTS, peopleRecords } from './people.ts';
import { Calendar, type RecordsByPath, SAMPLE_ZONE, SampleFileUrl } from './sample.ts';
import { localSearchSettings, settingsRecords } from './settings.ts';

/**
 * Returns all documents of the sample store, with placeholders for the URLs of its pictures. The second part refers to people and
 * products of the first.
 */
export function sampleStore(calendar: Calendar, publicAddress: string): RecordsByPath[] {
  return [
    {
      ...settingsRecords(calendar, publicAddress),
      ...languageRecords(calendar),
      ...couponRecords(calendar),
      ...catalogueRecords(calendar),
      ...homepageRecords(calendar),
      ...peopleRecords(calendar),
    },
    { ...orderRecords(calendar), ...chatRecords(calendar), ...bookingRecords(calendar) },
  ];
}

/** Creates an empty store. Its owner, who signs in with the phone number in the variable `OWNER`, sets it up in the app. */
export async function seedEmpty(host: Host): Promise<void> {
  const records = await createInitialRecords(new Calendar(host.now(), host.timeZone), {
    owner: process.env['OWNER'],
  });
  Object.assign(records['settings/environment']!, localSearchSettings(host.publicAddress));
  await createMissingRecords(host, records);
}

/** Creates the sample store. Triggers add order numbers, totals and the search index. */
export async function seed(host: Host): Promise<void> {
  const calendar = new Calendar(host.now(), SAMPLE_ZONE);
  const batches = sampleStore(calendar, host.publicAddress);
  const [fileUrls] = await Promise.all([
    storeSampleFiles(host, batches),
    ...ACCOUNTS.map((account) => host.accounts.create(account)),
  ]);
  for (const batch of batches) {
    await host.db.transaction(async (documents) => {
      for (const [path, fields] of Object.entries(batch)) {
        documents.set(path, replaceSampleFileUrls(fields, fileUrls) as Fields);
      }
    });
  }
  const { path, changes } = returnedOrderChange(calendar);
  await host.db.update(path, changes);
  // Disable Sara's account here. The trigger for her record in `block` ignores it, because no person wrote it.
  await host.accounts.disable('sara');
}

async function storeSampleFiles(
  host: Host,
  batches: RecordsByPath[],
): Promise<Map<string, string>> {
  const drawings = new Map(
    findSampleFileUrls(batches).map((drawing) => [drawing.path, drawing.fileName]),
  );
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

export function findSampleFileUrls(value: unknown): SampleFileUrl[] {
  if (value instanceof SampleFileUrl) return [value];
  return isContainer(value) ? Object.values(value).flatMap(findSampleFileUrls) : [];
}

function replaceSampleFileUrls(value: unknown, fileUrls: Map<string, string>): unknown {
  if (value instanceof SampleFileUrl) return fileUrls.get(value.path);
  if (Array.isArray(value)) return value.map((item) => replaceSampleFileUrls(item, fileUrls));
  if (!isContainer(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, replaceSampleFileUrls(item, fileUrls)]),
  );
}

/** Whether the value is an array or a plain object, not a date or a location. */
const isContainer = (value: unknown): value is object =>
  Array.isArray(value) || isPlainObject(value);

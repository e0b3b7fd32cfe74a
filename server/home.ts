// What a phone remembers of the home, the store keeps too: a new phone reads it in one answer, and then starts like any other.
import {
  type PageSection,
  type WidgetPage,
  changesPath,
  firstRecordsPath,
  homePath,
  idListFields,
  lastChangeOf,
  visibleSections,
  widgetLists,
} from '../common/home.ts';
import type { Db, Doc } from './db.ts';
import type { Host } from './host.ts';
import { readFields } from './records.ts';

/** The others are read when somebody scrolls to them. */
const nearSections = 12;
/** In letters: phones wait for them, on a slow line too. What has no room is asked for by itself. */
const mostText = 200_000;

export const homeSettings = ['settings/environment', 'settings/store', 'features/multiRegion'];

type Found = { id: string }[];

/** By the names under which phones keep it. */
interface Memory {
  homeRecords: Record<string, Found>;
  homeChanges: Record<string, string>;
  envConfig: object;
  storeInfo: object;
  regionsActive: boolean;
}

interface Kept {
  text: string;
  /** When the last change had been noted that this knows of. */
  changedAt: Date;
}

/** Brings `settings/home` up to date. The cloud has each record paid: only what has changed is read. */
export async function updateHomeRecord(host: Pick<Host, 'db' | 'now'>): Promise<void> {
  const { db } = host;
  // Before the records: what changes meanwhile counts as changed.
  const noted = await readFields<Record<string, Date>>(db, changesPath);
  const known = await db.get<Kept>(homePath);
  const before: Partial<Memory> = known ? JSON.parse(known.data.text) : {};
  const changeOf = (path: string) => lastChangeOf(noted as Record<string, Date>, path, host.now());
  const isSame = (path: string) => before.homeChanges?.[path] === changeOf(path);
  if (known && Object.keys(before.homeChanges ?? {}).every(isSame)) return;

  const records: Memory['homeRecords'] = {};
  const paths = [...homeSettings];
  let room = mostText;
  const add = async (path: string): Promise<Found> => {
    paths.push(path);
    const kept = before.homeRecords?.[path];
    // What had no room isn't read again before it changes.
    if (isSame(path) && !kept) return [];
    const found = kept && isSame(path) ? kept : await find(db, path);
    const { length } = asText(found);
    if (length <= room) {
      records[path] = found;
      room -= length;
    }
    return found;
  };
  const [page] = (await add('pages/homepage')) as WidgetPage[];
  for (const section of visibleSections(page ?? {}, '').slice(0, nearSections)) {
    const [widget] = await add(firstRecordsPath(section));
    for (const path of namedBy(section, widget)) await add(path);
  }

  const [envConfig, storeInfo, regions] = await Promise.all(
    homeSettings.map((path) => readFields<{ active: boolean }>(db, path)),
  );
  const text = asText({
    homeRecords: records,
    homeChanges: Object.fromEntries(paths.map((path) => [path, changeOf(path)])),
    envConfig,
    storeInfo,
    regionsActive: regions?.active === true,
  });
  const changedAt = new Date(Math.max(0, ...Object.values(noted).map(Number)));
  await db.transaction(async (documents) => {
    // In the cloud several may be at it, and the last one may have begun first.
    const stands = await documents.get<Kept>(homePath);
    if (!stands || stands.data.changedAt <= changedAt) documents.set(homePath, { text, changedAt });
  });
}

async function find(db: Db, path: string): Promise<Found> {
  const [, , list] = path.split('/');
  const found = list ? await db.query(path, widgetLists[list]) : [await db.get(path)];
  return found
    .filter((doc): doc is Doc => doc !== undefined)
    .map(({ id, data }) => ({ ...data, id }));
}

function namedBy({ type }: PageSection, widget: object = {}): string[] {
  if (!(type in idListFields)) return [];
  const ids = (widget as Record<string, string[]>)[idListFields[type as keyof typeof idListFields]];
  return (ids ?? []).map((id) => `${type}/${id}`);
}

/** As phones write it down, with times as their database's client has them. */
const asText = (value: object): string =>
  JSON.stringify(value, function (this: Record<string, unknown>, name, text: unknown) {
    const own = this[name];
    if (!(own instanceof Date)) return text;
    const seconds = Math.floor(own.getTime() / 1000);
    return { seconds, nanoseconds: (own.getTime() - seconds * 1000) * 1e6 };
  });

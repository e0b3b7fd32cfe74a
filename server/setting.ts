// What the owner sets where no screen does: docs/settings.md names the documents.
import type { Db, Fields } from './db.ts';
import { ToolError } from './roles.ts';

export interface SettingOrder {
  /** The document. */
  path: string;
  /** The fields to write, as JSON: each takes the place of what stands there, and null takes it away. */
  changes: string;
}

/** Dates come as texts. As everywhere, their names tell them. */
export const dated = (name: string, value: unknown): unknown =>
  name.endsWith('At') && typeof value === 'string' ? new Date(value) : value;

export const isZone = (name: unknown): boolean => {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name as string }));
  } catch {
    return false;
  }
};

/** No phone and no store can go on with another value. */
const CHECKS: Record<string, [isRight: (value: unknown) => boolean, example: string]> = {
  currencyCode: [(code) => Intl.supportedValuesOf('currency').includes(code as string), 'EUR'],
  timeZone: [isZone, 'Europe/Berlin'],
};

/** Changes a document, or only looks at it. Answers how it stands then. */
export async function setting(db: Db, { path, changes }: SettingOrder): Promise<Fields> {
  if (!/^[^/]+\/[^/]+(\/[^/]+\/[^/]+)*$/.test(path)) {
    throw new ToolError(`"${path}" names no document: "settings/environment" would.`);
  }
  const changed = JSON.parse(changes, dated) as Fields;
  for (const [name, [isRight, example]] of Object.entries(CHECKS)) {
    const value = changed[name] ?? undefined;
    if (value !== undefined && !isRight(value)) {
      throw new ToolError(`${name} can't be ${JSON.stringify(value)}: write it like "${example}".`);
    }
  }
  const fields = await db.transaction(async (documents) => {
    const all = { ...(await documents.get(path))?.data, ...changed };
    const left = Object.fromEntries(Object.entries(all).filter(([, value]) => value !== null));
    if (Object.keys(changed).length > 0) documents.set(path, left);
    return left;
  });
  return /^\w*secrets\//i.test(path) ? hidden(fields) : fields;
}

/** Keys don't belong on a screen, or in what a terminal remembers. */
const hidden = (fields: Fields): Fields =>
  JSON.parse(JSON.stringify(fields), (_, value: unknown) =>
    typeof value === 'string' && value ? '…' : value,
  ) as Fields;

// Helpers to write the sample records: pictures, and dates relative to the first start.
import type { Fields } from '../db.ts';

/** Documents by path, in the sequence in which they are written. */
export type RecordsByPath = Record<string, Fields>;

export const REGION_IDS = ['centre', 'south'];

/** Fields that show a page's section in the app and on the web, in all regions. */
export const IN_ALL_REGIONS = { location: 'all', regionId: REGION_IDS };

/** A placeholder for the download URL of a file in `art`. `seed` stores the file, and replaces the placeholder by the URL. */
export class SampleFileUrl {
  readonly path: string;
  /** The file's name. Without an extension, it is an SVG. */
  readonly fileName: string;
  constructor(path: string, art: string) {
    this.path = path;
    this.fileName = art;
  }
}

/** Returns a picture with its copies. An SVG is sharp at every size, so all use the same file. */
export function picture(path: string, art: string) {
  const address = new SampleFileUrl(path, art);
  return { url: address, mob: address, thumb: address };
}

/** Like `picture`, but for records that call the full-size picture `org`. */
export function widgetPicture(path: string, art: string) {
  const address = new SampleFileUrl(path, art);
  return { org: address, mob: address };
}

/** The sample store's time zone, so that it looks the same on every computer. */
export const SAMPLE_ZONE = 'Asia/Kolkata';

const HOUR = 3_600_000;

export class Calendar {
  readonly now: Date;
  readonly zone: string;
  private readonly midnight: number;

  constructor(now: Date, zone: string) {
    this.now = now;
    this.zone = zone;
    const wallClock = Date.parse(
      `${now.toLocaleString('sv-SE', { timeZone: zone }).replace(' ', 'T')}Z`,
    );
    this.midnight = now.getTime() - now.getMilliseconds() - (wallClock % (24 * HOUR));
  }

  /** Returns an hour on a day relative to today, in the store's time zone. */
  dateInDays(days: number, hour = 12): Date {
    return new Date(this.midnight + (days * 24 + hour) * HOUR);
  }
}

// What the sample records are written with: pictures, and dates counted from the first start.
import type { Fields } from '../db.ts';

/** Documents by their path, in the order in which they are to be written. */
export type Records = Record<string, Fields>;

export const REGIONS = ['centre', 'south'];

/** For a page's section: shown in the app and on the web, in each region. */
export const EVERYWHERE = { location: 'all', regionId: REGIONS };

/** Stands for the download address of a file of `art` until `seed` has stored it. */
export class Drawing {
  readonly path: string;
  /** The file's name; without an ending it is an SVG. */
  readonly art: string;
  constructor(path: string, art: string) {
    this.path = path;
    this.art = art;
  }
}

/** A picture with its copies. A drawing is sharp at every size, so one file serves for all. */
export function picture(path: string, art: string) {
  const address = new Drawing(path, art);
  return { url: address, mob: address, thumb: address };
}

/** The same for the records that name the full-size picture `org`. */
export function widePicture(path: string, art: string) {
  const address = new Drawing(path, art);
  return { org: address, mob: address };
}

/** The sample store's own, so that it looks the same on every machine. */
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

  /** So many days from today, on the store's clock. */
  day(days: number, hour = 12): Date {
    return new Date(this.midnight + (days * 24 + hour) * HOUR);
  }
}

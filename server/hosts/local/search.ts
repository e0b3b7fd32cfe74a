import type { Db, Doc } from '../../db.ts';
import type { Search } from '../../host.ts';
import { readPlaceRegions, type SearchRecord, searchRecord } from '../../search-record.ts';

type Filter = (record: SearchRecord) => boolean;

export interface Question {
  text: string;
  /** One matching word is enough; the records with most of them come first. */
  anyWord?: boolean;
  filter?: Filter;
  /** From 0. */
  page: number;
  pageSize: number;
}

export interface Found {
  total: number;
  records: SearchRecord[];
}

/** The fields of a product that a text is looked for in, and its place in lists. */
interface Searched {
  prodName?: string;
  searchKeywords?: string[];
  productCode?: string;
  sortedAt?: Date;
}

interface Entry {
  record: SearchRecord;
  words: Set<string>;
  newness: number;
}

/** The words of a text without case and accents; marks that other scripts need stay. */
export const wordsOf = (text: string): string[] =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];

/** A name is also kept whole, under a mark that no word begins with. */
const wholeName = (words: string[]) => `=${words.join(' ')}`;

const MOST_FILTERS = 100;

/**
 * The product search of the local store, held in memory.
 * Words lead to the records that hold them, so that 100,000 products are asked in some milliseconds.
 */
export class LocalSearch implements Search {
  private readonly entries: (Entry | undefined)[] = [];
  private readonly places = new Map<string, number>();
  private readonly holders = new Map<string, Set<number>>();
  /** Both orders are made anew by the next question after a change that touches them. */
  private sortedWords: string[] | undefined;
  private newestFirst: Int32Array | undefined;
  /** The records that a filter lets through, by their places: most questions come with one of a few filters. */
  private readonly allowed = new Map<Filter, Uint8Array>();

  async load(db: Db): Promise<void> {
    const regions = await readPlaceRegions(db);
    const add = (found: Doc) => {
      try {
        this.put(searchRecord(found, regions));
      } catch (error) {
        // Vendors write their products themselves: a senseless one must not keep the store closed.
        console.error(`${found.path} can't be searched for:`, error);
      }
    };
    for (const product of await db.query('products')) {
      add(product);
      if (!(product.data['options'] as unknown[] | undefined)?.length) continue;
      for (const option of await db.query(`${product.path}/options`)) add(option);
    }
  }

  async get(objectID: string): Promise<SearchRecord | undefined> {
    return this.entries[this.places.get(objectID) ?? -1]?.record;
  }

  async save(record: SearchRecord): Promise<void> {
    this.put(record);
  }

  async remove(objectID: string): Promise<void> {
    const place = this.places.get(objectID);
    if (place === undefined) return;
    for (const word of this.entries[place]!.words) this.forget(word, place);
    this.entries[place] = undefined;
    this.places.delete(objectID);
    this.newestFirst = undefined;
  }

  async searchKey(): Promise<string> {
    return 'local';
  }

  find({ text, anyWord, filter, page, pageSize }: Question): Found {
    const words = [...new Set(wordsOf(text))];
    const hits = this.countHits(words);
    const needed = anyWord ? Math.min(1, words.length) : words.length;
    const named = words.length > 0 ? this.holders.get(wholeName(wordsOf(text))) : undefined;
    const allowed = filter && this.allowedBy(filter);
    // One list for each rank; within a rank the newest comes first.
    const ranks: number[][] = Array.from({ length: words.length + 2 }, () => []);
    const order = this.order();
    // Runs over the whole shop, so it looks at no record.
    for (let i = 0; i < order.length; i++) {
      const place = order[i]!;
      const count = hits[place]!;
      if (count < needed || allowed?.[place] === 0) continue;
      ranks[named?.has(place) ? words.length + 1 : count]!.push(place);
    }
    const places = ranks.reverse().flat();
    return {
      total: places.length,
      records: places
        .slice(page * pageSize, (page + 1) * pageSize)
        .map((place) => this.entries[place]!.record),
    };
  }

  private allowedBy(filter: Filter): Uint8Array {
    const known = this.allowed.get(filter);
    if (known) return known;
    if (this.allowed.size === MOST_FILTERS) this.allowed.clear();
    const allowed = Uint8Array.from(this.entries, (entry) =>
      Number(entry !== undefined && filter(entry.record)),
    );
    this.allowed.set(filter, allowed);
    return allowed;
  }

  private put(record: SearchRecord): void {
    const known = this.places.get(record.objectID);
    const place = known ?? this.entries.length;
    const before = this.entries[place];
    const entry = entryOf(record);
    this.entries[place] = entry;
    this.places.set(record.objectID, place);
    if (known === undefined) this.allowed.clear();
    else for (const [filter, allowed] of this.allowed) allowed[place] = Number(filter(record));
    for (const word of before?.words ?? []) if (!entry.words.has(word)) this.forget(word, place);
    for (const word of entry.words) this.remember(word, place);
    if (before?.newness !== entry.newness) this.newestFirst = undefined;
  }

  private remember(word: string, place: number): void {
    const holders = this.holders.get(word);
    if (holders) {
      holders.add(place);
    } else {
      this.holders.set(word, new Set([place]));
      this.sortedWords = undefined;
    }
  }

  private forget(word: string, place: number): void {
    const holders = this.holders.get(word);
    holders?.delete(place);
    if (holders?.size !== 0) return;
    this.holders.delete(word);
    this.sortedWords = undefined;
  }

  /** For each record, how many of the words begin a word of it. */
  private countHits(words: string[]): Uint8Array {
    const hits = new Uint8Array(this.entries.length);
    const lastWord = new Uint8Array(this.entries.length);
    words.slice(0, 250).forEach((word, position) => {
      for (const full of this.beginningWith(word)) {
        for (const place of this.holders.get(full)!) {
          if (lastWord[place] === position + 1) continue;
          lastWord[place] = position + 1;
          hits[place]++;
        }
      }
    });
    return hits;
  }

  private *beginningWith(start: string): Generator<string> {
    const words = (this.sortedWords ??= [...this.holders.keys()].sort());
    let low = 0;
    let high = words.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (words[middle] < start) low = middle + 1;
      else high = middle;
    }
    for (let next = low; words[next]?.startsWith(start); next++) yield words[next];
  }

  private order(): Int32Array {
    this.newestFirst ??= Int32Array.from(this.places.values()).sort(
      (a, b) => this.entries[b]!.newness - this.entries[a]!.newness,
    );
    return this.newestFirst;
  }
}

function entryOf(record: SearchRecord): Entry {
  const { prodName = '', searchKeywords = [], productCode = '', sortedAt } = record as Searched;
  const name = wordsOf(prodName);
  return {
    record,
    words: new Set([
      ...name,
      ...wordsOf([...searchKeywords, productCode].join(' ')),
      wholeName(name),
    ]),
    newness: sortedAt?.getTime() ?? 0,
  };
}

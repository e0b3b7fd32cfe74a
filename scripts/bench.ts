// Measures what has to stay fast: `npm run bench`, or `npm run bench -- pages` for one section. Times differ between machines, so
// each figure compares two that were measured alternately in the same run.
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { chromium as browsers } from '@playwright/test';
import { LocalDb } from '../server/hosts/local/db.ts';
import { RunningStore, bundleForBrowser } from '../server/proof/running-store.ts';
import { Documents } from '../server/database/documents.ts';
import { AppStartBench, type StartMeasurement } from './bench-app.ts';
import { listWithTotals, measureLists, measureScrolling } from './bench-lists.ts';
import { measureSearches } from './bench-search.ts';
import { appFolder, buildIfOld } from './build.ts';
import { chromium } from './chromium.mjs';
import { parseArguments } from './owner.ts';

interface Measurement {
  what: string;
  /** The measured value divided by the one that it is compared with. */
  ratio: number;
  /** The highest ratio that is acceptable. */
  aim?: number;
  note?: string;
}

const SECTIONS: Record<string, () => Promise<Measurement[]> | AsyncGenerator<Measurement>> = {
  app: benchAppStart,
  lists: benchLists,
  shelf: benchScrolling,
  pages: benchPageQueries,
  search: benchSearch,
  live: benchLiveUpdates,
  commits: benchCommits,
};

const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!;
const ms = (time: number) => `${time < 100 ? time.toPrecision(2) : Math.round(time)} ms`;

function compareTimes(what: string, times: number[], others: number[], aim?: number): Measurement {
  const [time, other] = [median(times), median(others)];
  return { what, ratio: time / other, aim, note: `${ms(time)} against ${ms(other)}` };
}

/** The built app on a phone with a slow processor and a slow network. */
async function benchAppStart(): Promise<Measurement[]> {
  await buildIfOld();
  const phones = new AppStartBench();
  await phones.open(appFolder);
  try {
    const [firsts, seconds]: [StartMeasurement[], StartMeasurement[]] = [[], []];
    for (let i = 0; i < 5; i++) {
      const [first, second] = await phones.measureStarts();
      firsts.push(first);
      seconds.push(second);
    }
    const { taps, frames } = await phones.measureShopping();
    const of = (starts: StartMeasurement[], what: keyof StartMeasurement) =>
      starts.map((start) => start[what]);
    return [
      compareTimes(
        'until goods can be tapped on a new phone, against what its network allows',
        of(firsts, 'time'),
        of(firsts, 'limit'),
        1.3,
      ),
      compareTimes('the same at the second start, against 1000 ms', of(seconds, 'time'), [1000], 1),
      compareTimes('from a tap on Add to the badge, against 60 ms', taps, [60], 1),
      compareTimes(
        'the longest frame in a scrolled list of 50 products, against 50 ms',
        frames,
        [50],
        1,
      ),
      {
        what: 'JavaScript until the first goods, against 400 kB',
        ratio: median(of(firsts, 'script')) / 400_000,
        aim: 1,
        note: `${Math.round(median(of(firsts, 'script')) / 1000)} kB`,
      },
    ];
  } finally {
    await phones.close();
  }
}

/** The longest lists of the staff and of a customer, in a large store and in the sample store. */
async function* benchLists(): AsyncGenerator<Measurement> {
  await buildIfOld();
  for await (const { name, page, sample, grown } of measureLists(appFolder)) {
    yield compareTimes(`${name}: until the first rows`, [grown.time], [sample.time], 3);
    yield {
      what: `${name}: records sent to open it beyond the sample shop's, against a page of ${page}`,
      ratio: (grown.records - sample.records) / page,
      aim: name === listWithTotals ? undefined : 2,
      note: `${grown.records} against ${sample.records}`,
    };
    yield {
      what: `${name}: a page of ${page} against the rows that could be scrolled to`,
      ratio: page / grown.rows,
      aim: 0.9,
      note: `${grown.rows} rows`,
    };
    yield {
      what: `${name}: records sent for each row that was scrolled to`,
      ratio: grown.recordsInAll / grown.rows,
      aim: name === listWithTotals ? undefined : 2,
      note: `${grown.recordsInAll} for ${grown.rows} rows`,
    };
  }
}

/** Fast scrolling through a category with thousands of products. */
async function benchScrolling(): Promise<Measurement[]> {
  await buildIfOld();
  const [first, later] = await measureScrolling(appFolder);
  return [
    compareTimes('200 rows of a shelf from row 800 on, against the first', [later], [first], 1.5),
  ];
}

/** A text search, as the app's search box sends it. */
async function benchSearch(): Promise<Measurement[]> {
  const [large, small] = await measureSearches();
  return [compareTimes('a product search among 100,000 against 1,000', large, small, 3)];
}

/** Loading 20 products from a large store, compared with a small one. */
async function benchPageQueries(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  const shops = await Promise.all(
    [1000, 100_000].map(async (size) => {
      const documents = new Documents(new DatabaseSync(join(folder, `${size}.sqlite`)));
      await addProducts(new LocalDb(documents), size);
      return new LocalDb(documents);
    }),
  );
  const newest = ['sortedAt', 'desc'] as [string, 'desc'];
  const active = ['status', '==', true] as [string, '==', boolean];
  const questions = {
    'the newest': { orderBy: [newest] },
    'the newest of a category': {
      where: [active, ['categories', 'array-contains', 'c3'] as [string, 'array-contains', string]],
      orderBy: [newest],
    },
    'from the middle on': {
      where: [['sortedAt', '<', 500] as [string, '<', number]],
      orderBy: [newest],
    },
  };
  const figures = [];
  for (const [what, question] of Object.entries(questions)) {
    const times = shops.map(() => [] as number[]);
    for (let i = 0; i < 1000; i++) {
      for (const [n, shop] of shops.entries()) {
        const begin = performance.now();
        await shop.query('products', { ...question, limit: 20 });
        times[n]!.push(performance.now() - begin);
      }
    }
    figures.push(
      compareTimes(
        `20 of 100,000 products against 20 of 1,000: ${what}`,
        times[1]!,
        times[0]!,
        1.2,
      ),
    );
  }
  rmSync(folder, { recursive: true });
  return figures;
}

async function addProducts(db: LocalDb, size: number): Promise<void> {
  for (let first = 0; first < size; first += 500) {
    await db.transaction(async (documents) => {
      for (let n = first; n < first + 500; n++) {
        documents.set(`products/p${n}`, {
          name: `Product ${n}`,
          description: 'A good thing to have at home, at a fair price. '.repeat(12),
          status: n % 10 > 0,
          categories: [`c${n % 7}`, `c${n % 50}`],
          price: { mrp: n % 900, discounted: n % 800 },
          sortedAt: (n * 1000) / size,
        });
      }
    });
  }
}

/** The time until a page sees another client's change, compared with a call of an empty function. */
async function benchLiveUpdates(): Promise<Measurement[]> {
  const store = new RunningStore();
  await store.start();
  const home = createServer((_, response) => response.end('<!doctype html>')).listen(
    store.port + 9,
  );
  const browser = await browsers.launch({ executablePath: chromium() });
  try {
    const page = await browser.newPage();
    await page.goto(`http://127.0.0.1:${store.port + 9}`);
    await page.addScriptTag({ content: await bundleForBrowser('pace.ts') });
    const times = await page.evaluate(`program.measureSpeed(${store.port}, 300)`);
    const { live: updates, call: calls } = times as Record<'live' | 'call', number[]>;
    return [compareTimes('a live update against an empty function', updates, calls, 3)];
  } finally {
    await browser.close();
    home.close();
    await store.remove();
  }
}

/** The commits per second of twenty clients together, compared with a single client. */
async function benchCommits(): Promise<Measurement[]> {
  const store = new RunningStore();
  await store.start();
  const documents = 'projects/corner-shop/databases/(default)/documents';
  const address = `http://127.0.0.1:${store.port}/v1/${documents}:commit`;
  async function inOneSecond(clients: number): Promise<number> {
    const end = performance.now() + 1000;
    let count = 0;
    const client = async (_: unknown, id: number) => {
      for (let n = 0; performance.now() < end; n++, count++) {
        const update = {
          name: `${documents}/notes/${id}`,
          fields: { n: { integerValue: String(n) } },
        };
        const reply = await fetch(address, {
          method: 'POST',
          body: JSON.stringify({ writes: [{ update }] }),
        });
        if (!reply.ok) throw new Error(await reply.text());
        await reply.arrayBuffer();
      }
    };
    await Promise.all(Array.from({ length: clients }, client));
    return count;
  }
  try {
    const counts = { one: [] as number[], twenty: [] as number[] };
    for (let i = 0; i < 5; i++) {
      counts.one.push(await inOneSecond(1));
      counts.twenty.push(await inOneSecond(20));
    }
    const [one, twenty] = [median(counts.one), median(counts.twenty)];
    const note = `${twenty} a second against ${one}`;
    return [{ what: 'commits by 20 clients against 1', ratio: twenty / one, note }];
  } finally {
    await store.remove();
  }
}

for (const name of parseArguments(...Object.keys(SECTIONS))) {
  for await (const { what, ratio, aim, note } of await SECTIONS[name]!()) {
    const judged = aim === undefined ? '' : `, aim ${aim}${ratio > aim ? ' MISSED' : ''}`;
    console.log(`${ratio.toFixed(2).padStart(7)}  ${what} (${note}${judged})`);
  }
}
process.exit();

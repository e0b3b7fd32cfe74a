// Compares the longest lists of a large store with those of the sample store, on a phone with a slow processor and network.
import { spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type Browser, type Page, chromium as browsers } from '@playwright/test';
import { people, signIn } from '../e2e/people.ts';
import { openDatabase } from '../server/database/file.ts';
import { LocalHost } from '../server/hosts/local/host.ts';
import { reset } from '../server/hosts/local/reset.ts';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { chromium } from './chromium.mjs';
import { growStore } from './large-store.ts';
import { SlowNetwork } from './slow-phone.ts';

interface List {
  name: string;
  path: string;
  rows: string;
  /** The label of the tab with the list, if it isn't the screen's first tab. */
  tab?: string;
  /** The page size, if it isn't `usualPage`. */
  page?: number;
}

/** The page size of most lists. If the rows are short, the second page loads at once, because the end of the first is near. */
const usualPage = 20;

/** The name of the list that shows totals. It loads every open order to add them up. */
export const listWithTotals = 'goods to deliver';

const LISTS: Record<'admin' | 'customer', List[]> = {
  admin: [
    { name: 'orders', path: 'tabs/tabs/admin-orders', rows: 'app-admin-orders ion-card' },
    {
      name: 'completed orders',
      path: 'tabs/tabs/admin-orders',
      rows: 'app-admin-orders ion-card',
      tab: en.ADMIN_ORDERS.completed,
    },
    {
      name: listWithTotals,
      path: 'tabs/tabs/admin-orders',
      rows: 'app-product-to-deliver',
      tab: en.ADMIN_ORDERS.products,
    },
    {
      name: 'people',
      path: 'tabs/tabs/admin-allusers',
      rows: 'app-admin-allusers ion-item-sliding',
    },
    { name: 'conversations', path: 'tabs/tabs/admin-home', rows: 'app-admin-home ion-item' },
    { name: 'bookings', path: 'booking-orders', rows: 'app-booking-orders ion-card' },
    { name: 'products', path: 'admin-products', rows: 'app-product-row' },
    { name: 'categories', path: 'admin-categories', rows: 'app-sortable-rows ion-item' },
    { name: 'sold-out products', path: 'dashboard', rows: 'app-dashboard ion-item', page: 50 },
    { name: 'subscriptions', path: 'product-subscriptions', rows: 'app-subscription-card' },
    { name: 'pincodes', path: 'delivery-settings', rows: 'app-delivery-settings app-text-field' },
  ],
  customer: [
    { name: "a customer's orders", path: 'tabs/tabs/user-order-history', rows: 'app-order-card' },
    {
      name: "a brand's goods",
      path: 'shop;brandId=green-field',
      rows: 'app-product-card',
      page: 50,
    },
  ],
};

export interface ListMeasurement {
  /** From opening the app until the first row is visible, in milliseconds. */
  time: number;
  /** How many records the server has sent by then, without those that every start reads. */
  records: number;
  /** How many records it has sent after scrolling down, and how many rows are shown then. */
  recordsInAll: number;
  rows: number;
}

/** Measures each list in the sample store and in the large one. */
export async function* measureLists(
  app: string,
): AsyncGenerator<{ name: string; page: number; sample: ListMeasurement; grown: ListMeasurement }> {
  const [small, large] = [new BenchStore(), new BenchStore()];
  try {
    await small.open(app, false);
    await large.open(app, true);
    for (const who of ['admin', 'customer'] as const) {
      const phones = [await small.openPhone(who), await large.openPhone(who)] as const;
      for (const list of LISTS[who]) {
        const sample = await small.measureList(phones[0], list);
        const { name, page = usualPage } = list;
        yield { name, page, sample, grown: await large.measureList(phones[1], list) };
      }
    }
  } finally {
    await small.close();
    await large.close();
  }
}

/**
 * Scrolls fast through a category with thousands of products. Returns the milliseconds for the first 200 rows, and for 200 rows
 * further down.
 */
export async function measureScrolling(app: string): Promise<[first: number, later: number]> {
  const shop = new BenchStore();
  try {
    await shop.open(app, true);
    const page = await shop.openPhone('customer');
    await page.goto('/shop;categoryId=aisle-0');
    await page.locator('app-product-card').first().waitFor();
    const first = await timeScrollingTo(page, 200);
    await timeScrollingTo(page, 800);
    return [first, await timeScrollingTo(page, 1000)];
  } finally {
    await shop.close();
  }
}

const timeScrollingTo = (page: Page, count: number): Promise<number> =>
  page.evaluate(async (wanted) => {
    const cards = document.getElementsByTagName('app-product-card');
    const content = cards[0]!.closest('ion-content') as HTMLElement & {
      getScrollElement(): Promise<HTMLElement>;
    };
    const scroller = await content.getScrollElement();
    const begin = performance.now();
    // Count the cards only in every tenth frame, because that takes longer the more there are.
    for (let frame = 0; frame % 10 || cards.length < wanted; frame++) {
      scroller.scrollTop = scroller.scrollHeight;
      await new Promise((resolve) => requestAnimationFrame(resolve));
    }
    return performance.now() - begin;
  }, count);

class BenchStore {
  private readonly port = 20_000 + 10 * randomInt(1000);
  private readonly folder = mkdtempSync(join(tmpdir(), 'bench-'));
  private readonly network = new SlowNetwork();
  private browser?: Browser;
  private stop = async () => {};
  /** How many records each start reads, whatever list it opens. */
  private recordsPerStart = 0;

  async open(app: string, isGrown: boolean): Promise<void> {
    const address = `http://localhost:${this.port}`;
    const sqlite = openDatabase(this.folder);
    const host = new LocalHost(sqlite, this.folder, address);
    await reset(host);
    if (isGrown) await growStore(host, sqlite);
    sqlite.close();
    const env = {
      ...process.env,
      PORT: String(this.port),
      DATA: this.folder,
      STORE_FIXED_CODE: '123456',
    };
    const store = spawn(process.execPath, ['server/main.ts', app], { env });
    this.stop = async () => {
      store.kill();
      await once(store, 'exit');
    };
    await once(store.stdout, 'data', { signal: AbortSignal.timeout(60_000) });
    await this.network.open(this.port + 5, this.port, 5);
    this.browser = await browsers.launch({ executablePath: chromium() });
  }

  async close(): Promise<void> {
    await this.browser?.close();
    this.network.close();
    await this.stop();
    rmSync(this.folder, { recursive: true });
  }

  async openPhone(who: 'admin' | 'customer'): Promise<Page> {
    const page = await this.browser!.newPage({
      baseURL: `http://localhost:${this.port + 5}`,
      viewport: { width: 390, height: 844 },
    });
    page.setDefaultTimeout(60_000);
    await signIn(page, people[who]);
    const tools = await page.context().newCDPSession(page);
    await tools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    // Don't count what the sign-in is still reading.
    await this.waitUntilSilent();
    const before = this.network.loadedRecords;
    await page.goto('/help');
    await this.waitUntilSilent();
    this.recordsPerStart = this.network.loadedRecords - before;
    return page;
  }

  /**
   * Waits until the server has sent nothing for three seconds, because a start may read its own records before or after the list.
   */
  private async waitUntilSilent(): Promise<void> {
    let bytes = -1;
    while (this.network.loadedBytes > bytes) {
      ({ loadedBytes: bytes } = this.network);
      await setTimeout(3000);
    }
  }

  async measureList(
    page: Page,
    { path, rows, tab, page: size = usualPage }: List,
  ): Promise<ListMeasurement> {
    const row = page.locator(rows).filter({ visible: true });
    const before = this.network.loadedRecords + this.recordsPerStart;
    const begin = performance.now();
    await page.goto(`/${path}`, { waitUntil: 'commit' });
    if (tab) await page.locator('ion-segment-button', { hasText: tab }).click();
    await row.first().waitFor();
    const time = performance.now() - begin;
    await this.waitUntilSilent();
    const records = this.network.loadedRecords - before;
    await page.mouse.move(195, 500);
    // A slow phone needs a while to show the second page.
    for (let i = 0; i < 10 || (i < 60 && (await row.count()) < 1.2 * size); i++) {
      await page.mouse.wheel(0, 2000);
      await page.waitForTimeout(300);
    }
    await this.waitUntilSilent();
    return {
      time,
      records,
      recordsInAll: this.network.loadedRecords - before,
      rows: await row.count(),
    };
  }
}

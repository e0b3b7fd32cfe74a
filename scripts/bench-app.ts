// Measures the built app on a cheap phone with a slow network.
import { spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Page, chromium as browsers } from '@playwright/test';
import { LocalHost } from '../server/hosts/local/host.ts';
import { reset } from '../server/hosts/local/reset.ts';
import { openDatabase } from '../server/database/file.ts';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import type { PageSection } from '../common/home.ts';
import { chromium } from './chromium.mjs';
import { SlowNetwork, SlowPhone, type SlowTab, bytesPerMs, roundTripMs } from './slow-phone.ts';

/**
 * The fewest round trips of a start: one to connect and one to load, both for the page and for its program. The products load at
 * the same time as the program.
 */
const minRoundTrips = 4;
const cpuSlowdown = 4;
/** The app and its server use this many consecutive ports. */
const portCount = 5;

/** A script for the page. It records when the first product can be tapped. */
const measuringScript = `{
  const look = () => {
    // Ionic draws a page before it shows it.
    const card = document.querySelector('app-shop-categories:not(.ion-page-invisible) app-small-product-card');
    const { x, y } = card?.getBoundingClientRect() ?? {};
    const isOnTop = card?.contains(document.elementFromPoint(x + 20, y + 20));
    if (isOnTop) setTimeout(() => (window.measured = performance.now()));
    else requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}`;

/** Times are in milliseconds, `script` in bytes. */
export interface StartMeasurement {
  /** Until the first product can be tapped. */
  time: number;
  /** The shortest time that is possible on this network. */
  limit: number;
  script: number;
}

declare global {
  interface Window {
    measured?: number;
  }
}

/** Runs a store with a long list of products, and opens it on new phones. */
export class AppStartBench {
  private readonly port = 20_000 + 10 * randomInt(1000);
  private readonly address = `http://localhost:${this.port}`;
  private readonly slowPort = this.port + portCount;
  private readonly network = new SlowNetwork();
  private readonly folder = mkdtempSync(join(tmpdir(), 'bench-'));
  private stop = async () => {};

  async open(app: string): Promise<void> {
    const data = join(this.folder, 'data');
    await this.fill(data);
    const env = { ...process.env, PORT: String(this.port), DATA: data };
    const store = spawn(process.execPath, ['server/main.ts', app], { env });
    this.stop = async () => {
      store.kill();
      await once(store, 'exit');
    };
    await once(store.stdout, 'data', { signal: AbortSignal.timeout(30_000) });
    await this.network.open(this.slowPort, this.port, portCount);
  }

  async close(): Promise<void> {
    this.network.close();
    await this.stop();
    rmSync(this.folder, { recursive: true });
  }

  /** Creates the sample store with 60 more products of its first brand. Its home page begins with products. */
  private async fill(data: string): Promise<void> {
    const sqlite = openDatabase(data);
    const host = new LocalHost(sqlite, data, this.address);
    await reset(host);
    const oil = (await host.db.get('products/sunflower-oil'))!;
    // The pop-up would cover the products.
    await host.db.update('features/promoPopup', { active: false });
    const { sections } = (await host.db.get('pages/homepage'))!.data as { sections: PageSection[] };
    const goods = sections.filter(({ type }) => type === 'productCarousel');
    const others = sections.filter((section) => !goods.includes(section));
    await host.db.update('pages/homepage', { sections: [...goods, ...others] });
    for (let n = 0; n < 60; n++) await host.db.set(`products/oil-${n}`, oil.data);
    await host.triggerQueue.waitUntilIdle();
    sqlite.close();
  }

  /** Measures the app's first start on a new phone, and its second. */
  async measureStarts(): Promise<[first: StartMeasurement, second: StartMeasurement]> {
    const phone = new SlowPhone(mkdtempSync(join(this.folder, 'phone-')));
    const [page, first] = await this.start(phone);
    // By then, the phone has saved what the next start needs.
    await page.waitFor("'CapacitorStorage.homeRecords' in localStorage");
    await page.close();
    await this.network.waitUntilIdle();
    const [, second] = await this.start(phone);
    await phone.close();
    return [first, second];
  }

  /**
   * Measures a list of 50 products: the time from each tap on "Add" until the badge shows it, and the longest frame of each
   * scroll.
   */
  async measureShopping(): Promise<{ taps: number[]; frames: number[] }> {
    const phone = await browsers.launch({ executablePath: chromium() });
    const page = await phone.newPage({ viewport: { width: 390, height: 844 } });
    await page.goto(this.address);
    // The home page renders its sections only when somebody scrolls to them.
    const brand = page.getByRole('button', { name: 'Green Field' });
    await page.mouse.move(150, 500);
    for (let i = 0; i < 60 && !(await brand.isVisible()); i++) {
      await page.mouse.wheel(0, 300);
      await page.waitForTimeout(200);
    }
    await brand.click();
    const add = page
      .locator('app-shop app-buy-control button')
      .filter({ hasText: en.CO_PRODUCT_GRID.add_item });
    await add.nth(5).waitFor({ state: 'attached' });
    const tools = await page.context().newCDPSession(page);
    await tools.send('Emulation.setCPUThrottlingRate', { rate: cpuSlowdown });

    const taps = [];
    for (let i = 0; i < 8; i++) {
      // The pause between two taps of a fast customer.
      await page.waitForTimeout(400);
      await timeNextTap(page);
      await add.first().click();
      taps.push(await waitForMeasurement(page));
    }
    const frames = [];
    for (let i = 0; i < 5; i++) {
      const longest = await watchFrames(page);
      const down = i % 2 === 0 ? -1 : 1;
      await tools.send('Input.synthesizeScrollGesture', {
        x: 150,
        y: 500,
        yDistance: down * 6000,
        speed: 3000,
      });
      frames.push(await longest());
    }
    await phone.close();
    return { taps, frames };
  }

  private async start(phone: SlowPhone): Promise<[SlowTab, StartMeasurement]> {
    const before = this.network.loadedBytes;
    const page = await phone.open(`http://localhost:${this.slowPort}`, measuringScript);
    const time = (await page.waitFor('window.measured')) as number;
    const script = (await page.waitFor(`performance.getEntriesByType('resource')
      .filter(({ name }) => name.endsWith('.js'))
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0)`)) as number;
    return [
      page,
      {
        time,
        limit: (this.network.loadedBytes - before) / bytesPerMs + minRoundTrips * roundTripMs,
        script,
      },
    ];
  }
}

async function waitForMeasurement(page: Page): Promise<number> {
  await page.waitForFunction(() => window.measured, null, { timeout: 60_000 });
  return (await page.evaluate(() => window.measured))!;
}

const timeNextTap = (page: Page) =>
  page.evaluate(() => {
    window.measured = undefined;
    const badge = () => document.querySelector('app-shop .cart-btn ion-badge')?.textContent;
    const before = badge();
    const onTap = (tap: Event) => {
      new MutationObserver((_, watch) => {
        if (badge() === before) return;
        watch.disconnect();
        requestAnimationFrame(() => (window.measured = performance.now() - tap.timeStamp));
      }).observe(document, { childList: true, subtree: true, characterData: true });
    };
    addEventListener('click', onTap, { capture: true, once: true });
  });

/** Starts to watch the frames. Returns a function that returns the longest one since then. */
async function watchFrames(page: Page): Promise<() => Promise<number>> {
  await page.evaluate(() => {
    window.measured = 0;
    let last = performance.now();
    const next = (now: number) => {
      window.measured = Math.max(window.measured!, now - last);
      last = now;
      requestAnimationFrame(next);
    };
    requestAnimationFrame(next);
  });
  return async () => (await page.evaluate(() => window.measured))!;
}

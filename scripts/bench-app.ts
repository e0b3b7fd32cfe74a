// How the built app does on a cheap phone with a slow line.
import { spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type CDPSession, type Page, chromium as browsers } from '@playwright/test';
import en from '../src/assets/i18n/en.json' with { type: 'json' };
import { chromium } from './chromium.mjs';

const SLOWED = 4;
const TRIP = 150;
/** 1.6 Mbit/s, in bytes for each millisecond. */
const RATE = 200;
/** The page, its program, the line to the database, and its answer. */
const TRIPS = 4;

/** What was loaded until the first goods stood on the screen, in bytes; times in milliseconds. */
export interface Start {
  time: number;
  bytes: number;
  script: number;
  /** What no phone can beat on this line. */
  limit: number;
}

declare global {
  interface Window {
    goodsAt?: number;
  }
}

export class SlowPhone {
  private readonly port = 20_000 + 10 * randomInt(1000);
  private readonly address = `http://localhost:${this.port}`;
  private readonly folder = mkdtempSync(join(tmpdir(), 'bench-'));
  private readonly store;

  /** For the built app in this folder, with a store of its own. */
  constructor(app: string) {
    const env = { ...process.env, PORT: String(this.port), DATA: join(this.folder, 'data') };
    this.store = spawn(process.execPath, ['server/main.ts', app], { env });
  }

  async ready(): Promise<void> {
    await once(this.store.stdout, 'data', { signal: AbortSignal.timeout(30_000) });
  }

  /** Unpacks a new phone, and starts the app on it twice. */
  async starts(): Promise<[first: Start, second: Start]> {
    const phone = await this.unpack();
    const first = await this.start(phone);
    // The phone now notes what the next start will need.
    const page = phone.pages().at(-1)!;
    await page.waitForFunction(() => 'CapacitorStorage.homeRecords' in localStorage);
    await page.close();
    const second = await this.start(phone);
    await phone.close();
    return [first, second];
  }

  async close(): Promise<void> {
    this.store.kill();
    await once(this.store, 'exit');
    rmSync(this.folder, { recursive: true });
  }

  private unpack(): Promise<BrowserContext> {
    return browsers.launchPersistentContext(mkdtempSync(join(this.folder, 'phone-')), {
      executablePath: chromium(),
      viewport: { width: 390, height: 844 },
      args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
    });
  }

  private async start(phone: BrowserContext): Promise<Start> {
    const page = await phone.newPage();
    const tools = await phone.newCDPSession(page);
    await slowDown(tools);
    const loaded = { bytes: 0, script: 0 };
    const scripts = new Set<string>();
    tools.on('Network.responseReceived', ({ requestId, type }) => {
      if (type === 'Script') scripts.add(requestId);
    });
    tools.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
      loaded.bytes += encodedDataLength;
      if (scripts.has(requestId)) loaded.script += encodedDataLength;
    });
    await page.addInitScript(() => {
      new MutationObserver((_, watch) => {
        if (!document.querySelector('app-shop-categories app-feature-products')) return;
        watch.disconnect();
        requestAnimationFrame(() => setTimeout(() => (window.goodsAt = performance.now())));
      }).observe(document, { childList: true, subtree: true });
    });
    await page.goto(this.address, { waitUntil: 'commit' });
    await page.waitForFunction(() => window.goodsAt);
    const time = (await page.evaluate(() => window.goodsAt))!;
    return { time, ...loaded, limit: loaded.bytes / RATE + TRIPS * TRIP };
  }
}

async function slowDown(tools: CDPSession): Promise<void> {
  await tools.send('Network.enable');
  await tools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: TRIP,
    downloadThroughput: RATE * 1000,
    uploadThroughput: RATE * 1000,
  });
  await tools.send('Emulation.setCPUThrottlingRate', { rate: SLOWED });
}

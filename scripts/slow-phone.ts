// Simulates a phone with a slow processor on a slow network. Asks the browser for nothing but the time: if the network or the
// console were watched too, the browser would parse the whole program again, unlike a real phone's.
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type Server, type Socket, connect, createServer } from 'node:net';
import { chromium } from './chromium.mjs';

const cpuSlowdown = 4;
/** Round-trip time in milliseconds. */
export const roundTripMs = 150;
/** Bytes per millisecond: 1.6 Mbit/s. */
export const bytesPerMs = 200;
const packetSize = 4000;

/** Forwards ports to others, as slowly as a phone's network. */
export class SlowNetwork {
  /** How many bytes the phone has loaded. */
  loadedBytes = 0;
  /** How many of the database's records the phone has loaded. */
  loadedRecords = 0;
  private readonly servers: Server[] = [];
  private freeAt = 0;

  /** Forwards `count` consecutive ports: `port` to `to`, the next port to the one after `to`, and so on. */
  async open(port: number, to: number, count: number): Promise<void> {
    for (let n = 0; n < count; n++) {
      const server = createServer((phone) => this.forward(phone, connect(to + n, '127.0.0.1')));
      this.servers.push(server);
      await once(server.listen(port + n, '127.0.0.1'), 'listening');
    }
  }

  /** Waits until everything that was requested has arrived. Even a closed page keeps the network busy until then. */
  async waitUntilIdle(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, this.timeUntilArrival(0)));
  }

  close(): void {
    for (const server of this.servers) server.close();
  }

  private forward(phone: Socket, store: Socket): void {
    const [up, down] = [createDelayedQueue(), createDelayedQueue()];
    phone.on('data', (data) => up(() => store.write(data)));
    phone.on('end', () => up(() => store.end()));
    store.on('data', (data) => {
      this.loadedBytes += data.length;
      this.loadedRecords += data.toString('latin1').split('"documentChange"').length - 1;
      for (let at = 0; at < data.length; at += packetSize) {
        const part = data.subarray(at, at + packetSize);
        down(() => phone.write(part), this.timeUntilArrival(part.length));
      }
    });
    store.on('end', () => down(() => phone.end(), this.timeUntilArrival(0)));
    phone.on('error', () => store.destroy());
    store.on('error', () => phone.destroy());
  }

  /** Returns the milliseconds until data of this length arrives. All connections share the bandwidth. */
  private timeUntilArrival(length: number): number {
    const now = performance.now();
    this.freeAt = Math.max(this.freeAt, now) + length / bytesPerMs;
    return this.freeAt - now + roundTripMs / 2;
  }
}

/**
 * Returns a function that delays work and keeps its order. Timers that end within the same millisecond may overtake each other.
 */
function createDelayedQueue() {
  const waiting: (() => void)[] = [];
  return (work: () => void, delay = roundTripMs / 2) => {
    waiting.push(work);
    setTimeout(() => waiting.shift()!(), delay);
  };
}

export class SlowPhone {
  private readonly browser: ChildProcess;
  private devTools?: WebSocket;
  private lastRequestId = 0;

  /** The browser stores its data in `folder`, so that another start can use it. */
  constructor(folder: string) {
    const flags = ['background-networking', 'component-update', 'sync', 'gpu', 'quic'];
    this.browser = spawn(
      chromium(),
      [
        '--headless',
        ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
        ...flags.map((flag) => `--disable-${flag}`),
        '--no-first-run',
        '--remote-debugging-port=0',
        `--user-data-dir=${folder}`,
      ],
      { stdio: ['ignore', 'ignore', 'pipe'] },
    );
  }

  /** Opens the address in a new tab. The script `watch` runs before the page's own. */
  async open(address: string, watch: string): Promise<SlowTab> {
    this.devTools ??= await this.connectToDevTools();
    const { targetId } = await this.send('Target.createTarget', { url: 'about:blank' });
    const { sessionId } = await this.send('Target.attachToTarget', { targetId, flatten: true });
    const send = (method: string, what: object) => this.send(method, what, sessionId as string);
    await send('Emulation.setDeviceMetricsOverride', {
      width: 390,
      height: 844,
      deviceScaleFactor: 3,
      mobile: true,
    });
    await send('Emulation.setCPUThrottlingRate', { rate: cpuSlowdown });
    await send('Page.enable', {});
    await send('Page.addScriptToEvaluateOnNewDocument', { source: watch });
    await send('Page.navigate', { url: address });
    return {
      async waitFor(expression) {
        for (;;) {
          await new Promise((resolve) => setTimeout(resolve, 250));
          const { result } = await send('Runtime.evaluate', { expression, returnByValue: true });
          const { value } = result as { value?: unknown };
          if (value) return value;
        }
      },
      close: () => this.send('Target.closeTarget', { targetId }),
    };
  }

  /** Asks the browser to end by itself. The program that was started may be a script, whose end doesn't end the browser. */
  async close(): Promise<void> {
    const isClosed = once(this.browser, 'exit');
    this.devTools ??= await this.connectToDevTools();
    await this.send('Browser.close', {});
    await isClosed;
  }

  private async connectToDevTools(): Promise<WebSocket> {
    let said = '';
    for await (const text of this.browser.stderr!.iterator({ destroyOnReturn: false })) {
      const [address] = /ws:\S+/.exec((said += text)) ?? [];
      if (!address) continue;
      const tools = new WebSocket(address);
      await once(tools, 'open');
      return tools;
    }
    throw new Error(`The browser didn't start: ${said}`);
  }

  private send(
    method: string,
    params: object,
    sessionId?: string,
  ): Promise<Record<string, unknown>> {
    const id = ++this.lastRequestId;
    const tools = this.devTools!;
    return new Promise((resolve, reject) => {
      const onMessage = ({ data }: MessageEvent<string>) => {
        const reply = JSON.parse(data);
        if (reply.id !== id) return;
        tools.removeEventListener('message', onMessage);
        if (reply.error) reject(new Error(`${method}: ${reply.error.message}`));
        else resolve(reply.result);
      };
      tools.addEventListener('message', onMessage);
      tools.send(JSON.stringify({ id, method, params, sessionId }));
    });
  }
}

export interface SlowTab {
  /** Waits until the expression is true, and returns its value. */
  waitFor(expression: string): Promise<unknown>;
  close(): Promise<unknown>;
}

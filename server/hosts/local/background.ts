import type { DatabaseSync } from 'node:sqlite';
import type { Host } from '../../host.ts';
import { paramsOf, runFileSteps, runSteps } from '../../steps/run.ts';
import type { FileStep, NewFile, Step } from '../../steps/step.ts';
import type { DocumentChange } from '../../database/documents.ts';
import type { Values } from '../../database/values.ts';
import { docFrom } from './db.ts';

/** What a step may wait for: a document was written (both sides as they are stored), or a file. */
interface Written {
  path: string;
  before?: Values;
  after?: Values;
  at: number;
  by?: string;
}
type News = Written | NewFile;

/** Pictures and papers take their time, and a new order's number doesn't wait for them. */
type Queue = 'quick' | 'long' | 'files';
const queueOf = (step: Step | FileStep): Queue =>
  'onFile' in step ? 'files' : step.isLong ? 'long' : 'quick';

/** What is stored with the news. */
interface Kept {
  tries?: number;
  queue: Queue;
}

/** What stops the store itself must end some day; but a store can also be killed from outside, time after time. */
const mostTries = 20;

/**
 * Runs the store's own steps after the writes: those of one queue one at a time and in the order of the writes.
 * What is still to do is stored together with the write, so a stopped store makes up for it at the next start.
 * Then a step may run a second time, which steps are made for.
 */
export class Background {
  private readonly host: Host;
  private readonly steps: (Step | FileStep)[];
  private readonly sqlite: DatabaseSync;
  private readonly last = new Map<Queue, Promise<void>>();
  private waiting = 0;
  /** So many seconds go by before a step hears of a write, as in a cloud whose functions have gone to sleep. */
  lateBy = 0;
  /** Done, but still in the table: to write that down for each would take as long as the steps themselves. */
  private done: (number | bigint)[] = [];

  constructor(host: Host, steps: (Step | FileStep)[], sqlite: DatabaseSync) {
    this.host = host;
    this.steps = steps;
    this.sqlite = sqlite;
    sqlite.exec('CREATE TABLE IF NOT EXISTS news (id INTEGER PRIMARY KEY, text TEXT NOT NULL)');
  }

  written(changes: DocumentChange[], by?: string): void {
    this.add(
      changes.map(({ path, before, after }) => ({
        path,
        before: before?.fields,
        after: after?.fields,
        at: Date.now(),
        // The machine's owner has no name, and writes for the store.
        by: by || undefined,
      })),
    );
  }

  uploaded(file: NewFile): void {
    this.add([file]);
  }

  /** Goes on where the store was stopped. */
  resume(): void {
    const rows = this.sqlite.prepare('SELECT id, text FROM news ORDER BY id').all();
    for (const { id, text } of rows as { id: number; text: string }[]) {
      const { tries = 0, queue, ...news } = JSON.parse(text) as News & Kept;
      this.follow(id, queue, async () => {
        // If this is what stops the store, it must not do so for ever.
        if (tries >= mostTries) return;
        const again = JSON.stringify({ ...news, queue, tries: tries + 1 });
        this.sqlite.prepare('UPDATE news SET text = ? WHERE id = ?').run(again, id);
        await this.run(news as News, queue);
      });
    }
  }

  /** When nothing is left to do, including what the steps themselves have caused. */
  async settled(): Promise<void> {
    while (this.waiting > 0) await Promise.all(this.last.values());
  }

  /** Finishes what is under way, and forgets the rest. */
  async clear(): Promise<void> {
    await this.settled();
    this.sqlite.exec('DELETE FROM news');
  }

  private add(all: News[]): void {
    const wanted = all.flatMap((news) =>
      [...new Set(this.stepsFor(news).map(queueOf))].map((queue) => ({
        news,
        queue,
      })),
    );
    if (!wanted.length) return;
    this.forgetDone();
    const insert = this.sqlite.prepare('INSERT INTO news (text) VALUES (?)');
    for (const { news, queue } of wanted) {
      const { lastInsertRowid: id } = insert.run(JSON.stringify({ ...news, queue }));
      this.follow(id, queue, () => this.run(news, queue));
    }
  }

  private follow(id: number | bigint, queue: Queue, work: () => Promise<void>): void {
    this.waiting++;
    const awake = this.lateBy && new Promise((wake) => setTimeout(wake, this.lateBy * 1000));
    const finished = (this.last.get(queue) ?? Promise.resolve())
      .then(() => awake)
      .then(work)
      .catch((error: unknown) => this.host.log(error, 'steps'))
      .then(() => {
        this.done.push(id);
        if (--this.waiting === 0) this.forgetDone();
      });
    this.last.set(queue, finished);
  }

  private forgetDone(): void {
    const remove = this.sqlite.prepare('DELETE FROM news WHERE id = ?');
    for (const id of this.done.splice(0)) remove.run(id);
  }

  private async run(news: News, queue: Queue): Promise<void> {
    const steps = this.steps.filter((step) => queueOf(step) === queue);
    if ('contentType' in news) await runFileSteps(this.host, steps, news);
    else await runSteps(this.host, steps, withDocs(news));
  }

  private stepsFor(news: News): (Step | FileStep)[] {
    const isFile = 'contentType' in news;
    return this.steps.filter((step) => 'onFile' in step === isFile && paramsOf(step, news.path));
  }
}

const withDocs = ({ path, before, after, at, by }: Written) => ({
  path,
  before: before && docFrom({ path, fields: before }),
  written: after && docFrom({ path, fields: after }),
  at: new Date(at),
  by,
});

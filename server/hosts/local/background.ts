import type { DatabaseSync } from 'node:sqlite';
import type { Host } from '../../host.ts';
import { paramsOf, runFileReactions, runReactions } from '../../reactions/run.ts';
import type { FileReaction, NewFile, Reaction } from '../../reactions/reaction.ts';
import type { DocumentChange } from '../../database/documents.ts';
import type { Values } from '../../database/values.ts';
import { currentPerson, runFor } from '../../fair-turns.ts';
import { docFrom } from './db.ts';

/** What a reaction may wait for: a document was written (both sides as they are stored), or a file. */
interface Written {
  path: string;
  before?: Values;
  after?: Values;
  at: number;
  by?: string;
}
type News = Written | NewFile;

/** Pictures and papers take their time, and a new order's number doesn't wait for them. */
const QUEUES = ['quick', 'long', 'files'] as const;
type Queue = (typeof QUEUES)[number];
const queueOf = (reaction: Reaction | FileReaction): Queue =>
  'onFile' in reaction ? 'files' : reaction.isLong ? 'long' : 'quick';

/** What is stored with the news. */
interface Kept {
  tries?: number;
  queue: Queue;
  /** For whom; what an earlier version has stored doesn't say. */
  for?: string;
}

/** What stops the store itself must end some day; but a store can also be killed from outside, time after time. */
const mostTries = 20;

/**
 * Runs the store's own reactions after the writes: those of one queue after the writes of one person one at a time and in their
 * order, beside those of others.
 * What is still to do is stored together with the write, so a stopped store makes up for it at the next start.
 * Then a reaction may run a second time, which reactions are made for.
 */
export class Background {
  private readonly host: Host;
  private readonly reactions: (Reaction | FileReaction)[];
  private readonly sqlite: DatabaseSync;
  /** What comes last for each person, by queue and name. */
  private readonly last = new Map<string, Promise<void>>();
  /** So many seconds go by before a reaction hears of a write, as in a cloud whose functions have gone to sleep. */
  lateBy = 0;
  /** Done, but still in the table: to write that down for each would take as long as the reactions themselves. */
  private done: number[] = [];
  /** No id serves twice, also when a write has failed at last, on a full disk: its reactions then find nothing to do. */
  private lastId: number;

  constructor(host: Host, reactions: (Reaction | FileReaction)[], sqlite: DatabaseSync) {
    this.host = host;
    this.reactions = reactions;
    this.sqlite = sqlite;
    sqlite.exec('CREATE TABLE IF NOT EXISTS news (id INTEGER PRIMARY KEY, text TEXT NOT NULL)');
    const { id } = sqlite.prepare('SELECT coalesce(max(id), 0) AS id FROM news').get()!;
    this.lastId = id as number;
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
    const kept = "id, text ->> 'queue' AS queue, text ->> 'for' AS person";
    const rows = this.sqlite.prepare(`SELECT ${kept} FROM news ORDER BY id`).all();
    for (const { id, queue, person } of rows as { id: number; queue: Queue; person?: string }[]) {
      this.follow(id, queue, person ?? '', async () => {
        // If this is what stops the store, it must not do so for ever.
        const { tries = 0 } = this.read(id)!;
        if (tries >= mostTries) return;
        this.sqlite
          .prepare("UPDATE news SET text = json_set(text, '$.tries', ?) WHERE id = ?")
          .run(tries + 1, id);
        await this.run(id);
      });
    }
  }

  /** When nothing is left to do, including what the reactions themselves have caused. */
  async settled(): Promise<void> {
    while (this.last.size > 0) await Promise.all(this.last.values());
  }

  /** Finishes what is under way, and forgets the rest. */
  async clear(): Promise<void> {
    await this.settled();
    this.sqlite.exec('DELETE FROM news');
  }

  private add(all: News[]): void {
    const wanted = all.flatMap((news) => {
      const queues = this.reactionsFor(news).map(queueOf);
      return QUEUES.filter((queue) => queues.includes(queue)).map((queue) => ({ news, queue }));
    });
    if (!wanted.length) return;
    this.forgetDone();
    const insert = this.sqlite.prepare('INSERT INTO news VALUES (?, ?)');
    for (const { news, queue } of wanted) {
      const person = ('by' in news && news.by) || currentPerson();
      const kept: Kept = { queue, for: person };
      const id = ++this.lastId;
      insert.run(id, JSON.stringify({ ...news, ...kept }));
      this.follow(id, queue, person, () => this.run(id));
    }
  }

  private follow(id: number, queue: Queue, person: string, work: () => Promise<void>) {
    const line = `${queue} ${person}`;
    const awake = this.lateBy && new Promise((wake) => setTimeout(wake, this.lateBy * 1000));
    const finished = Promise.all([
      this.last.get(line),
      // Papers show what the quick reactions before them have entered.
      queue === 'long' && this.last.get(`quick ${person}`),
      awake,
    ])
      .then(() => runFor(person, work))
      .catch((error: unknown) => this.host.log(error, 'reactions'))
      .then(() => {
        this.done.push(id);
        if (this.last.get(line) === finished) this.last.delete(line);
        if (this.last.size === 0) this.forgetDone();
      });
    this.last.set(line, finished);
  }

  private forgetDone(): void {
    const ids = `[${this.done.splice(0).join()}]`;
    // In one go: each change by itself waits for the disk.
    this.sqlite.prepare('DELETE FROM news WHERE id IN (SELECT value FROM json_each(?))').run(ids);
  }

  /** Thousands may wait: until their turn comes they lie in the table alone. */
  private read(id: number): (News & Kept) | undefined {
    const kept = this.sqlite.prepare('SELECT text FROM news WHERE id = ?').get(id);
    return kept && (JSON.parse(kept['text'] as string) as News & Kept);
  }

  private async run(id: number): Promise<void> {
    const kept = this.read(id);
    if (!kept) return;
    const { queue, ...news } = kept;
    const reactions = this.reactions.filter((reaction) => queueOf(reaction) === queue);
    if ('contentType' in news) await runFileReactions(this.host, reactions, news);
    else await runReactions(this.host, reactions, withDocs(news));
  }

  private reactionsFor(news: News): (Reaction | FileReaction)[] {
    const isFile = 'contentType' in news;
    return this.reactions.filter(
      (reaction) => 'onFile' in reaction === isFile && paramsOf(reaction, news.path),
    );
  }
}

const withDocs = ({ path, before, after, at, by }: Written) => ({
  path,
  before: before && docFrom({ path, fields: before }),
  written: after && docFrom({ path, fields: after }),
  at: new Date(at),
  by,
});

// Live queries of a phone. Also its plain reads, which are live queries that it ends after the first answer.
import type { Requester } from '../database/access.ts';
import { timeText } from '../database/clock.ts';
import type { Documents, StoredDocument } from '../database/documents.ts';
import { invalid } from '../database/errors.ts';
import type { Difference, Live } from '../database/live.ts';
import type { Query } from '../database/query.ts';
import { pathIn } from '../database/values.ts';
import type { Guard } from './guard.ts';
import {
  type DatabaseName,
  type SentQuery,
  failureFrom,
  nameOf,
  queryFrom,
  sentDocument,
} from './messages.ts';
import type { Channel, Conversation } from './web-channel.ts';

interface Target {
  targetId: number;
  query?: { parent: string; structuredQuery?: SentQuery };
  documents?: { documents: string[] };
  /** Given when the phone still has the answer as of then. */
  resumeToken?: string;
}

interface Message {
  database: DatabaseName;
  addTarget?: Target;
  removeTarget?: number;
}

export class ListenConversation implements Conversation {
  private readonly guard: Guard;
  private readonly documents: Documents;
  private readonly live: Live;
  private readonly who: Requester;
  private readonly channel: Channel;
  private readonly targets = new Map<number, { target: Target; stop: () => void }>();
  private database: DatabaseName = '';
  private outbox: object[] = [];

  constructor(guard: Guard, live: Live, who: Requester, channel: Channel) {
    this.guard = guard;
    this.documents = guard.documents;
    this.live = live;
    this.who = who;
    this.channel = channel;
  }

  receive({ database, addTarget, removeTarget }: Message): void {
    this.database = database;
    if (addTarget) {
      this.send({ targetChange: { targetChangeType: 'ADD', targetIds: [addTarget.targetId] } });
      this.start(addTarget);
    }
    if (removeTarget !== undefined) {
      this.stop(removeTarget);
      this.send({ targetChange: { targetChangeType: 'REMOVE', targetIds: [removeTarget] } });
    }
  }

  /** All documents are new: everything is told again. */
  restart(): void {
    const targets = [...this.targets.values()];
    for (const { target } of targets) {
      this.stop(target.targetId);
      this.reset(target.targetId);
      this.start({ ...target, resumeToken: undefined });
    }
  }

  closed(): void {
    for (const id of this.targets.keys()) this.stop(id);
  }

  private start(target: Target): void {
    const { targetId, documents, query } = target;
    try {
      let stop;
      if (documents) stop = this.startDocument(targetId, pathIn(documents.documents[0] ?? ''));
      else if (query?.structuredQuery) {
        const asked = queryFrom(query.parent, query.structuredQuery);
        stop = this.startQuery(targetId, asked, target.resumeToken);
      } else throw invalid('This kind of question is unknown.');
      this.targets.set(targetId, { target, stop });
      const change = { targetChangeType: 'CURRENT', targetIds: [targetId], ...this.moment() };
      this.send({ targetChange: change });
    } catch (error) {
      this.refuse(targetId, error);
    }
  }

  private stop(targetId: number): void {
    this.targets.get(targetId)?.stop();
    this.targets.delete(targetId);
  }

  /** Only this target ends; the others live on. */
  private refuse(targetId: number, error: unknown): void {
    this.stop(targetId);
    const { code, message } = failureFrom(error);
    const cause = { code, message };
    this.send({ targetChange: { targetChangeType: 'REMOVE', targetIds: [targetId], cause } });
  }

  private startDocument(targetId: number, path: string): () => void {
    const show = (document?: StoredDocument) => {
      this.guard.demandGet(this.who, path, document);
      if (document) this.show(document, targetId);
      else this.delete(path, targetId);
    };
    show(this.documents.read(path));
    return this.live.watchDocument(path, (document) => {
      try {
        show(document);
      } catch (error) {
        this.refuse(targetId, error);
      }
    });
  }

  private startQuery(targetId: number, query: Query, resumeToken?: string): () => void {
    this.guard.demandList(this.who, query);
    const since = this.timeOf(resumeToken);
    // In a limited answer an unchanged document may have moved up, so that one is always sent whole.
    if (since !== undefined && query.limit === undefined) {
      for (const document of this.documents.query(query, since)) this.show(document, targetId);
      // If something has gone since, the phone sees it by the number, and asks again for everything.
      this.send({ filter: { targetId, count: this.documents.count(query) } });
    } else {
      if (resumeToken) this.reset(targetId);
      for (const document of this.documents.query(query)) this.show(document, targetId);
    }
    return this.live.watchQuery(query, (difference) => {
      try {
        // Whoever asked may have lost the right since.
        this.guard.demandList(this.who, query);
        this.change(targetId, difference);
      } catch (error) {
        this.refuse(targetId, error);
      }
    });
  }

  private change(targetId: number, { shown, left, deleted, pushedOut }: Difference): void {
    for (const document of shown) this.show(document, targetId);
    for (const document of left) {
      // The phone learns what became of it, if it may still read it.
      if (this.guard.mayGet(this.who, document.path, document).allowed) {
        const sent = sentDocument(this.database, document);
        this.send({ documentChange: { document: sent, removedTargetIds: [targetId] } });
      } else this.remove(document.path, targetId);
    }
    for (const path of deleted) this.delete(path, targetId);
    for (const path of pushedOut) this.remove(path, targetId);
  }

  private show(document: StoredDocument, targetId: number): void {
    const sent = sentDocument(this.database, document);
    this.send({ documentChange: { document: sent, targetIds: [targetId] } });
  }

  private delete(path: string, targetId: number): void {
    const { readTime } = this.moment();
    const document = nameOf(this.database, path);
    this.send({ documentDelete: { document, readTime, removedTargetIds: [targetId] } });
  }

  private remove(path: string, targetId: number): void {
    const { readTime } = this.moment();
    const document = nameOf(this.database, path);
    this.send({ documentRemove: { document, readTime, removedTargetIds: [targetId] } });
  }

  private reset(targetId: number): void {
    this.send({ targetChange: { targetChangeType: 'RESET', targetIds: [targetId] } });
  }

  /**
   * Phones show nothing before they hear that all their questions are answered as of one time. That holds
   * whenever the work in hand is done, since every commit is told to all before anything else happens.
   */
  private send(message: object): void {
    this.outbox.push(message);
    if (this.outbox.length > 1) return;
    queueMicrotask(() => {
      this.channel.send([...this.outbox, { targetChange: this.moment() }]);
      this.outbox = [];
    });
  }

  private moment(): { resumeToken: string; readTime: string } {
    const { id, time } = this.documents;
    return {
      resumeToken: Buffer.from(`${id} ${time}`).toString('base64'),
      readTime: timeText(time),
    };
  }

  /** Nothing when the token is from before the documents were replaced. */
  private timeOf(resumeToken?: string): number | undefined {
    const [id, time] = Buffer.from(resumeToken ?? '', 'base64')
      .toString()
      .split(' ');
    return id === this.documents.id && time ? Number(time) : undefined;
  }
}

// Reads and writes documents for clients, as far as the access rules allow it.
import type { AccessRules, Requester, Verdict } from '../database/access.ts';
import type { CommitResult, Documents, StoredDocument } from '../database/documents.ts';
import { DatabaseError, invalidArgument } from '../database/errors.ts';
import type { Query } from '../database/query.ts';
import { decodeFields, decodeValue } from '../database/values.ts';
import type { Write } from '../database/writes.ts';
import type { DailyQuota } from './daily-quota.ts';

export type Access = Pick<AccessRules, 'get' | 'list' | 'write'>;

/**
 * Largest record below `users` and `forms`, such as an item in a cart, in characters. Access rules can't limit the size of
 * records. The hosted database copes with large records, but in the local server, reading hundreds of them would block everybody
 * for seconds.
 */
const LARGEST_OWN_RECORD = 250_000;

export class DatabaseGuard {
  readonly documents: Documents;
  private readonly access: Access;
  private readonly allowance: DailyQuota;

  constructor(documents: Documents, access: Access, allowance: DailyQuota) {
    this.documents = documents;
    this.access = access;
    this.allowance = allowance;
  }

  checkGet(requester: Requester, path: string, storedDocument?: StoredDocument): Verdict {
    return this.access.get(requester, path, storedDocument && decodeFields(storedDocument.fields));
  }

  expectGetAllowed(requester: Requester, path: string, storedDocument?: StoredDocument): void {
    expectAllowed(this.checkGet(requester, path, storedDocument), requester, `get ${path}`);
  }

  expectListAllowed(requester: Requester, query: Query): void {
    const { collection, limit } = query;
    const alternatives = query.alternatives.map((conditions) =>
      conditions.map(({ field, op, value }) => ({ field, op, value: decodeValue(value) })),
    );
    expectAllowed(
      this.access.list(requester, collection, { alternatives, limit }),
      requester,
      `list ${collection}`,
    );
  }

  commit(requester: Requester, writes: Write[]): CommitResult {
    for (const write of writes) {
      // `verify` reveals whether a document exists and when it was changed, so the user must be allowed to read it.
      if (write.kind === 'verify')
        this.expectGetAllowed(requester, write.path, this.documents.read(write.path));
    }
    // Not `RESOURCE_EXHAUSTED`: clients would then repeat the write again and again.
    if (this.allowance.isUsedUp()) throw new DatabaseError('OUT_OF_RANGE', 'Enough for one day.');
    return this.documents.commit(writes, requester, (changes) => {
      for (const { path, before, after } of changes) {
        const kind = !after ? 'delete' : before ? 'update' : 'create';
        const [oldFields, newFields] = [before, after].map(
          (document) => document && decodeFields(document.fields),
        );
        expectAllowed(
          this.access.write(requester, kind, path, oldFields, newFields),
          requester,
          `${kind} ${path}`,
        );
        const isOwn = /^(forms|users)\//.test(path) && after && !requester?.owner;
        if (isOwn && JSON.stringify(after.fields).length > LARGEST_OWN_RECORD)
          throw invalidArgument(`${path} is larger than ${LARGEST_OWN_RECORD} characters.`);
      }
    });
  }
}

function expectAllowed({ allowed, reason }: Verdict, requester: Requester, action: string): void {
  if (allowed) return;
  console.warn(
    `Refused: ${action} for ${requester?.uid ?? 'a guest'} (firestore.rules, ${reason})`,
  );
  throw new DatabaseError('PERMISSION_DENIED', 'Missing or insufficient permissions.');
}

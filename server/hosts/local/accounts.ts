import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import type { Account, Accounts } from '../../host.ts';

export interface LocalAccount extends Account {
  name?: string;
  photo?: string;
  /** In milliseconds, like `lastSignIn`. */
  created: number;
  lastSignIn: number;
}

/** What a provider such as Google reports about a user. */
export interface Identity {
  provider: string;
  subject: string;
  email?: string;
  name?: string;
  photo?: string;
}

/** The users' accounts, and the sessions of those who are signed in. */
export class LocalAccounts implements Accounts {
  private readonly sqlite: DatabaseSync;

  constructor(sqlite: DatabaseSync) {
    this.sqlite = sqlite;
    sqlite.exec(`
      CREATE TABLE IF NOT EXISTS accounts (
        uid TEXT PRIMARY KEY, phone TEXT UNIQUE, email TEXT, name TEXT, photo TEXT,
        disabled INTEGER NOT NULL DEFAULT 0, created INTEGER NOT NULL, last_sign_in INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS identities (
        provider TEXT, subject TEXT, uid TEXT NOT NULL, PRIMARY KEY (provider, subject)
      );
      CREATE INDEX IF NOT EXISTS identities_uid ON identities (uid);
      CREATE TABLE IF NOT EXISTS sessions (
        token TEXT PRIMARY KEY, uid TEXT NOT NULL, provider TEXT NOT NULL
      );
      CREATE INDEX IF NOT EXISTS sessions_uid ON sessions (uid);
    `);
  }

  async find(uid: string): Promise<LocalAccount | undefined> {
    return this.read(uid);
  }

  async findByPhone(phoneNo: string): Promise<LocalAccount | undefined> {
    const row = this.sqlite.prepare('SELECT uid FROM accounts WHERE phone = ?').get(phoneNo);
    return row && this.read(row['uid'] as string);
  }

  async create({ uid, phoneNo }: { uid: string; phoneNo: string | null }): Promise<void> {
    this.sqlite
      .prepare(
        `INSERT INTO accounts (uid, phone, created, last_sign_in) VALUES (?, ?, ?, ?)
         ON CONFLICT (uid) DO NOTHING`,
      )
      .run(uid, phoneNo, Date.now(), Date.now());
  }

  async disable(uid: string): Promise<void> {
    this.sqlite.prepare('UPDATE accounts SET disabled = 1 WHERE uid = ?').run(uid);
    this.endSessions(uid);
  }

  async enable(uid: string): Promise<void> {
    this.sqlite.prepare('UPDATE accounts SET disabled = 0 WHERE uid = ?').run(uid);
  }

  async delete(uid: string): Promise<void> {
    this.sqlite.prepare('DELETE FROM accounts WHERE uid = ?').run(uid);
    this.sqlite.prepare('DELETE FROM identities WHERE uid = ?').run(uid);
    this.endSessions(uid);
  }

  clear(): void {
    this.sqlite.exec('DELETE FROM accounts; DELETE FROM identities; DELETE FROM sessions');
  }

  read(uid: string): LocalAccount | undefined {
    const row = this.sqlite.prepare('SELECT * FROM accounts WHERE uid = ?').get(uid);
    if (!row) return undefined;
    const text = (name: string) => (row[name] as string | null) ?? undefined;
    return {
      uid,
      phoneNo: text('phone'),
      email: text('email'),
      name: text('name'),
      photo: text('photo'),
      disabled: row['disabled'] === 1,
      created: row['created'] as number,
      lastSignIn: row['last_sign_in'] as number,
      identities: this.sqlite
        .prepare('SELECT provider, subject FROM identities WHERE uid = ?')
        .all(uid) as unknown as LocalAccount['identities'],
    };
  }

  /** Returns the account of a phone number that was verified. Creates it the first time. */
  async findOrCreateByPhone(phoneNo: string): Promise<{ account: LocalAccount; isNew: boolean }> {
    const existingAccount = await this.findByPhone(phoneNo);
    if (existingAccount) return { account: existingAccount, isNew: false };
    const uid = newUid();
    await this.create({ uid, phoneNo });
    return { account: this.read(uid)!, isNew: true };
  }

  async findOrCreateByIdentity(
    identity: Identity,
  ): Promise<{ account: LocalAccount; isNew: boolean }> {
    const { provider, subject, email = null, name = null, photo = null } = identity;
    const row = this.sqlite
      .prepare('SELECT uid FROM identities WHERE provider = ? AND subject = ?')
      .get(provider, subject);
    if (row) return { account: this.read(row['uid'] as string)!, isNew: false };
    const uid = newUid();
    await this.create({ uid, phoneNo: null });
    this.sqlite.prepare('INSERT INTO identities VALUES (?, ?, ?)').run(provider, subject, uid);
    this.sqlite.prepare('UPDATE accounts SET email = ? WHERE uid = ?').run(email, uid);
    this.updateProfile(uid, { name, photo });
    return { account: this.read(uid)!, isNew: true };
  }

  /** Changes the name and the picture. Null removes a value, undefined keeps it. */
  updateProfile(
    uid: string,
    { name, photo }: { name?: string | null; photo?: string | null },
  ): void {
    const updateColumn = (column: 'name' | 'photo', text?: string | null) => {
      if (text === undefined) return;
      this.sqlite.prepare(`UPDATE accounts SET ${column} = ? WHERE uid = ?`).run(text, uid);
    };
    updateColumn('name', name);
    updateColumn('photo', photo);
  }

  /** Returns the token that keeps a phone signed in. Only its hash is stored. */
  openSession(uid: string, provider: string): string {
    const token = randomBytes(32).toString('base64url');
    this.sqlite.prepare('INSERT INTO sessions VALUES (?, ?, ?)').run(hashOf(token), uid, provider);
    this.sqlite.prepare('UPDATE accounts SET last_sign_in = ? WHERE uid = ?').run(Date.now(), uid);
    return token;
  }

  findSession(token: string): { uid: string; provider: string } | undefined {
    return this.sqlite
      .prepare('SELECT uid, provider FROM sessions WHERE token = ?')
      .get(hashOf(token)) as { uid: string; provider: string } | undefined;
  }

  private endSessions(uid: string): void {
    this.sqlite.prepare('DELETE FROM sessions WHERE uid = ?').run(uid);
  }
}

const newUid = () => randomUUID().replaceAll('-', '').slice(0, 28);
const hashOf = (token: string) => createHash('sha256').update(token).digest('base64url');

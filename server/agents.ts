// Customers see who delivers their order, and where that agent is. They can't read the agent's account, so the server keeps a
// public record with what they may know.
import { isDeepStrictEqual } from 'node:util';
import type { AgentRecord } from '../common/records.ts';
import type { Db } from './db.ts';
import type { User } from './records.ts';

/** Updates an agent's public record from their account, or deletes it if they are no longer an agent. */
export const updateAgentRecord = (db: Db, uid: string): Promise<void> =>
  db.transaction(async (documents) => {
    const path = `agents/${uid}`;
    const [user, known] = await Promise.all([
      documents.get<User & AgentRecord>(`users/${uid}`),
      documents.get(path),
    ]);
    if (user?.data.role !== 'deliveryAgent') {
      if (known) documents.delete(path);
      return;
    }
    const { name = '', phoneNo = '', dP = '', latitude, longitude } = user.data;
    const isPlaced = latitude !== undefined && longitude !== undefined;
    const record = { name, phoneNo, dP, ...(isPlaced && { latitude, longitude }) };
    // Write only real changes: phones listen to this record, and most changes of an account don't concern it.
    if (!isDeepStrictEqual(known?.data, record)) documents.set(path, record);
  });

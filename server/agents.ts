// Customers see who brings their order, and where that person is. The account itself is closed to them, so the store keeps
// a record beside it with what they may know.
import { isDeepStrictEqual } from 'node:util';
import type { AgentRecord } from '../common/records.ts';
import type { Db } from './db.ts';
import type { User } from './records.ts';

/** Writes the record as the account stands by now, or takes it away with the role. */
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
    // Most writes of an account change nothing here, and phones follow this record.
    if (!isDeepStrictEqual(known?.data, record)) documents.set(path, record);
  });

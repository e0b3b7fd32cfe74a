// Numbers, draws and stores the papers of an order or a booking: its invoices and its credit note.
import type { OrderFile } from '../../common/records.ts';
import type { Fields, Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import { counterPath, prepareNextNumber } from '../counters.ts';
import { type Bill, drawBill } from './bill.ts';
import type { InvoiceContext } from './invoice-context.ts';

/** The numbers of an order's or a booking's papers, in its ledger, and the days on which they were assigned. */
export interface BillNumbers {
  invoice?: number;
  invoicedAt?: Date;
  creditNote?: number;
  creditedAt?: Date;
}

export interface BillNumber {
  number: number;
  /** Missing in old invoices. They have the date of their order or booking. */
  date?: Date;
}

const BILL_KINDS = {
  invoice: { counter: 'invoices', date: 'invoicedAt' },
  creditNote: { counter: 'creditNotes', date: 'creditedAt' },
} as const;

/**
 * Returns the number of an invoice or a credit note, which it keeps when it is drawn again. If there is none yet, assigns the next
 * one, but only if `isDue` returns true, because the numbers must have no gaps.
 */
export function assignBillNumber(
  host: Host,
  kind: keyof typeof BILL_KINDS,
  ledgerPath: string,
  isDue: (documents: Transaction) => Promise<boolean>,
): Promise<BillNumber | undefined> {
  const { counter, date } = BILL_KINDS[kind];
  return host.db.transaction(
    async (documents) => {
      const [ledger, nextNumber] = await Promise.all([
        documents.get<BillNumbers>(ledgerPath),
        prepareNextNumber(documents, counter),
      ]);
      const number = ledger?.data[kind];
      if (number !== undefined) return { number, date: ledger?.data[date] };
      if (!(await isDue(documents))) return undefined;
      const billNumber = { number: nextNumber.number, date: host.now() };
      nextNumber.take();
      documents.set(
        ledgerPath,
        { [kind]: billNumber.number, [date]: billNumber.date },
        { merge: true },
      );
      return billNumber;
    },
    [counterPath(counter)],
  );
}

/** Creates the top of a paper for one order or booking. */
export type CreateBillHeader = (
  context: InvoiceContext,
  paper: { number: string; date: Date },
) => Pick<Bill, 'from' | 'to' | 'facts' | 'logo' | 'signature'>;

interface PreparedBills<Changes> {
  /** What to draw, by file name. */
  bills: Record<string, Bill>;
  /** Returns the fields of the order or the booking that refer to the files. */
  changes: (
    fileOf: (name: string) => Promise<Required<Pick<OrderFile, 'status' | 'url'>>>,
  ) => Promise<Changes>;
}

/**
 * Draws the papers that `prepare` returns, and stores them with the order or the booking. If that has changed meanwhile, draws them
 * again.
 */
export async function saveBills<Changes extends Fields>(
  host: Host,
  path: string,
  prepare: (documents: Transaction) => Promise<PreparedBills<Changes> | undefined>,
): Promise<Changes | undefined> {
  const bills = await host.db.transaction(async (documents) => (await prepare(documents))?.bills);
  if (!bills) return undefined;
  const pathOf = (name: string) => `${path}/invoice/${name}.pdf`;
  await Promise.all(
    Object.entries(bills).map(async ([name, bill]) =>
      host.files.write(pathOf(name), await drawBill(bill), 'application/pdf'),
    ),
  );
  const savedChanges = await host.db.transaction(async (documents) => {
    const preparedBills = await prepare(documents);
    if (JSON.stringify(preparedBills?.bills) !== JSON.stringify(bills)) return undefined;
    // If two calls draw the same papers, the later one replaces the files. So read their URLs only now.
    const changes = await preparedBills!.changes(async (name) => ({
      status: 'generated',
      url: bills[name] ? ((await host.files.getDownloadUrl(pathOf(name))) ?? '') : '',
    }));
    documents.update(path, changes);
    return changes;
  });
  return savedChanges ?? saveBills(host, path, prepare);
}

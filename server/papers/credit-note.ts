import { roundToCents } from '../../common/money.ts';
import type { Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Bill } from './bill.ts';
import { type BilledItem, creditItems, itemTable, totalOf } from './billed-items.ts';
import { type InvoiceContext, readInvoiceContext } from './invoice-context.ts';
import { assignBillNumber, type CreateBillHeader, saveBills } from './save-bills.ts';

/** The invoices of an order or a booking, and what the store has kept of their total. */
export interface InvoicedSale {
  numbers: string[];
  items: BilledItem[];
  kept: number;
  /** The amount that was refunded to the customer's wallet, also before there was an invoice. */
  refunded: number;
  /** Creates the top of the credit note. */
  head: CreateBillHeader;
  /** Returns the titles of the tax columns. */
  taxNames: (context: InvoiceContext) => string[];
}

/**
 * Makes the credit note of an order or a booking, so that its invoices minus the credit note are what the store has kept. `read`
 * returns undefined as long as the customer may still pay. If more is refunded later, call this again: the credit note keeps its
 * number and its date.
 */
export async function makeCreditNoteFor(
  host: Host,
  { path, ledgerPath }: { path: string; ledgerPath: string },
  read: (documents: Transaction) => Promise<InvoicedSale | undefined>,
): Promise<void> {
  const numbered = await assignBillNumber(host, 'creditNote', ledgerPath, async (documents) => {
    const invoiced = await read(documents);
    return invoiced !== undefined && creditOf(invoiced) > 0;
  });
  if (!numbered) return;
  const context = await readInvoiceContext(host);
  const { number, date = host.now() } = numbered;
  await saveBills(host, path, async (documents) => {
    const invoiced = await read(documents);
    if (!invoiced) return undefined;
    return {
      bills: { 'credit-note': createCreditNote(context, invoiced, { number, date }) },
      changes: async (fileOf) => ({
        creditNote: { ...(await fileOf('credit-note')), number: String(number) },
      }),
    };
  });
}

const creditOf = ({ items, kept }: InvoicedSale): number => roundToCents(totalOf(items) - kept);

function createCreditNote(
  context: InvoiceContext,
  invoiced: InvoicedSale,
  { number, date }: { number: number; date: Date },
): Bill {
  const { numbers, items, refunded, head, taxNames } = invoiced;
  const amount = creditOf(invoiced);
  const back = Math.min(amount, refunded);
  const top = head(context, { number: String(number), date });
  const facts: Bill['facts'] = [
    ...top.facts,
    [numbers.length > 1 ? 'Invoices' : 'Invoice', numbers.join(', ')],
  ];
  if (back > 0) facts.push(['Refunded to the wallet', context.money(back)]);
  return {
    title: 'Credit note',
    ...top,
    facts,
    ...itemTable(context, taxNames(context), creditItems(items, amount)),
  };
}

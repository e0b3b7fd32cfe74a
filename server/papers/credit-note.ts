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
  const billNumber = await assignBillNumber(host, 'creditNote', ledgerPath, async (documents) => {
    const invoicedSale = await read(documents);
    return invoicedSale !== undefined && creditOf(invoicedSale) > 0;
  });
  if (!billNumber) return;
  const context = await readInvoiceContext(host);
  const { number, date = host.now() } = billNumber;
  await saveBills(host, path, async (documents) => {
    const invoicedSale = await read(documents);
    if (!invoicedSale) return undefined;
    return {
      bills: { 'credit-note': createCreditNote(context, invoicedSale, { number, date }) },
      changes: async (fileOf) => ({
        creditNote: { ...(await fileOf('credit-note')), number: String(number) },
      }),
    };
  });
}

const creditOf = ({ items, kept }: InvoicedSale): number => roundToCents(totalOf(items) - kept);

function createCreditNote(
  context: InvoiceContext,
  invoicedSale: InvoicedSale,
  { number, date }: { number: number; date: Date },
): Bill {
  const { numbers, items, refunded, head, taxNames } = invoicedSale;
  const amount = creditOf(invoicedSale);
  const refundedAmount = Math.min(amount, refunded);
  const header = head(context, { number: String(number), date });
  const facts: Bill['facts'] = [
    ...header.facts,
    [numbers.length > 1 ? 'Invoices' : 'Invoice', numbers.join(', ')],
  ];
  if (refundedAmount > 0) facts.push(['Refunded to the wallet', context.money(refundedAmount)]);
  return {
    title: 'Credit note',
    ...header,
    facts,
    ...itemTable(context, taxNames(context), creditItems(items, amount)),
  };
}

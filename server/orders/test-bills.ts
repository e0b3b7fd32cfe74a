// Reads invoices and credit notes in tests, as an accountant does: from the PDFs that the app opens.
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import type { BookingRecord } from '../../common/records.ts';
import { invoicesOf } from './invoice-contents.ts';
import { createInvoiceBill } from './invoice.ts';
import type { Order } from '../records.ts';
import type { TestStore } from '../test-store.ts';
import type { Bill } from '../papers/bill.ts';
import type { InvoiceContext } from '../papers/invoice-context.ts';

/** Returns an order's invoice, in a store without invoices for vendors. */
export const invoiceOf = (context: InvoiceContext, order: Order): Bill =>
  createInvoiceBill(context, order, invoicesOf(order, 1, false)[0]!, order.createdAt);

/** Returns the texts on the first page of a file. */
export async function readPdf(shop: TestStore, file: string): Promise<string> {
  const { bytes } = (await shop.files.read(file))!;
  const page = await (await getDocument({ data: new Uint8Array(bytes) }).promise).getPage(1);
  const { items } = await page.getTextContent();
  return items
    .map((item) => ('str' in item ? item.str : ''))
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim();
}

const amountIn = (text = ''): number => Number(text.replace(/[^\d.-]/g, ''));
const sum = (texts: string[]) => texts.reduce((all, text) => all + amountIn(text), 0);

/** Adds up the papers of an order or a booking: its invoices minus its credit note. */
export async function addUpBills(
  shop: TestStore,
  { invoice, creditNote, ...order }: Partial<Order> | Partial<BookingRecord<Date>>,
): Promise<{ total: number; tax: number }> {
  const { vendors = [], extraChargeOnOrder } = order as Partial<Order>;
  const { invoice: chargeInvoice } = (extraChargeOnOrder ?? {}) as { invoice?: { url: string } };
  const invoices = [invoice, ...vendors.map((vendor) => vendor.invoice), chargeInvoice];
  const totals = { total: 0, tax: 0 };
  for (const [index, bill] of [creditNote, ...invoices].entries()) {
    if (!bill?.url) continue;
    const file = decodeURIComponent(new URL(bill.url).pathname.split('/o/')[1]!);
    const text = await readPdf(shop, file);
    const taxes = text.matchAll(/Tax(?: [\d.]+ %)? (₹\S+)|% tax: (₹\S+)\)/g);
    const sign = index === 0 ? -1 : 1;
    totals.total += sign * amountIn(/Total (\S+)$/.exec(text)?.[1]);
    totals.tax += sign * sum([...taxes].map(([, first, second]) => first ?? second ?? ''));
  }
  return totals;
}

// Papers for what becomes of an order later: money that went back, goods that the customer has sold on.
import { type ResaleInput, type ResaleRecord, resaleOrder } from '../../common/resale.ts';
import { withoutMissingUnits } from '../../common/supplied-lines.ts';
import { permissionDenied } from '../calls/callers.ts';
import { drawBill } from '../papers/bill.ts';
import type { Host } from '../host.ts';
import { addressLines, readLetterhead } from '../papers/letterhead.ts';
import { type Order, readFields } from '../records.ts';
import { type Invoice, createLetterhead } from './invoice.ts';
import { type OrderLedger, orderLedgerPath } from './order-ledger.ts';

/** For a returned order with an invoice, when money went back. */
export async function makeCreditNote(host: Host, id: string): Promise<void> {
  const path = `orders/${id}`;
  const order = (await host.db.get<Order>(path))?.data;
  if (!order || order.invoice?.status !== 'generated' || order.creditNote) return;
  const { returned } = await readFields<OrderLedger>(host.db, orderLedgerPath(id));
  if (!returned) return;
  const head = await readLetterhead(host);
  const amount = head.money(returned);
  const bytes = await drawBill({
    title: 'Credit note',
    ...createLetterhead(head, order, (order.invoice as Invoice).number),
    columns: [
      { name: 'Item', width: '*' },
      { name: 'Amount', width: 90, right: true },
    ],
    rows: [[`Refund of order ${head.orderName(order)}, to the wallet`, amount]],
    totals: [['Total', amount]],
  });
  const url = await host.files.write(`${path}/invoice/credit-note.pdf`, bytes, 'application/pdf');
  await host.db.update(path, { creditNote: { status: 'generated', url } });
}

type Resale = ResaleRecord<Date>;

/** A customer sells on what was ordered, once: from then on there is a bill for it. */
export const recordResale = (
  host: Host,
  id: string,
  uid: string,
  wish: ResaleInput,
): Promise<void> =>
  host.db.transaction(async (documents) => {
    const order = await documents.get<Order>(`orders/${id}`);
    if (order?.data.userId !== uid) throw permissionDenied();
    if (order.data.resale) return;
    const { reseller, customer, prices } = wish;
    const sold = resaleOrder(withoutMissingUnits(order.data), prices);
    const resale = { reseller, customer, order: { ...sold, createdAt: host.now() } };
    documents.update(order.path, { resale });
  });

/** The bill that a customer hands on to their own customer. */
export async function makeResaleBill(host: Host, id: string): Promise<void> {
  const path = `orders/${id}`;
  const order = (await host.db.get<Order>(path))?.data;
  const resale = order?.resale as Resale | undefined;
  if (!order || !resale?.order || resale.order.invoice?.status === 'generated') return;
  const { money, day, taxNumber } = await readLetterhead(host);
  const { reseller, customer } = resale;
  const { priceDetails, products, createdAt } = resale.order;
  const bytes = await drawBill({
    title: 'Invoice',
    from: [reseller.name, taxNumber(reseller.gstNo)],
    to: [
      customer.name,
      ...addressLines({ ...customer.address, address: customer.address?.complete }),
      taxNumber(customer.gstNo),
    ],
    facts: [['Date', day(createdAt instanceof Date ? createdAt : host.now())]],
    columns: [
      { name: 'Item', width: '*' },
      { name: 'Qty', width: 40, right: true },
      { name: 'Price', width: 80, right: true },
      { name: 'Tax', width: 80, right: true },
      { name: 'Total', width: 90, right: true },
    ],
    rows: products
      .map(({ resaleAt, quantity, gstObj }, position) => [
        order.products[position]?.name ?? '',
        String(quantity),
        money(resaleAt),
        money(gstObj?.total ?? 0),
        money(resaleAt * quantity),
      ])
      // Of these, nothing came that could be sold on.
      .filter(([, quantity]) => quantity !== '0'),
    totals: [
      ['Subtotal', money(priceDetails.subtotal)],
      ['Tax', money(priceDetails.gst)],
      ['Total', money(priceDetails.resaleAt)],
    ],
  });
  const url = await host.files.write(`${path}/invoice/resale.pdf`, bytes, 'application/pdf');
  await host.db.update(path, { 'resale.order.invoice': { status: 'generated', url } });
}

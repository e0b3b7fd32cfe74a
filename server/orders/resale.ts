// Customers who sell the ordered products on, and the invoices for their own customers.
import { type ResaleInput, resaleOrder } from '../../common/resale.ts';
import { withoutUnavailableUnits } from '../../common/supplied-lines.ts';
import { permissionDenied } from '../calls/callers.ts';
import { drawBill } from '../papers/bill.ts';
import type { Host } from '../host.ts';
import { addressLines, readInvoiceContext } from '../papers/invoice-context.ts';
import type { Order } from '../records.ts';

/**
 * Records that a customer has resold the ordered products. Only the first call counts. `makeResaleBill` then makes the invoice.
 */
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
    const sold = resaleOrder(withoutUnavailableUnits(order.data), prices);
    const resale = { reseller, customer, order: { ...sold, createdAt: host.now() } };
    documents.update(order.path, { resale });
  });

/** Makes the invoice that a reselling customer gives to their own customer. */
export async function makeResaleBill(host: Host, id: string): Promise<void> {
  const path = `orders/${id}`;
  const order = (await host.db.get<Order>(path))?.data;
  const resale = order?.resale;
  if (!order || !resale?.order || resale.order.invoice?.status === 'generated') return;
  const { money, day, taxNumber } = await readInvoiceContext(host);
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
      // Skip lines of which the store supplied nothing: there was nothing to resell.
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

import type { Doc } from '../db.ts';
import type { Host } from '../host.ts';
import { payBooking } from '../bookings/payment.ts';
import { gatewayDefinitions } from '../gateways/all.ts';
import type { StartedPayment } from '../gateways/started-payments.ts';
import { findConfirmedPayment } from '../gateways/confirmed-payment.ts';
import { usePayment } from '../orders/pay.ts';
import type { Order } from '../records.ts';

const HOUR = 3_600_000;
/** How many payments are checked at once, so that a slow gateway doesn't hold up the others. */
const AT_ONCE = 20;

/**
 * Settles payments that customers made but their phones never reported, for example because the app was closed. The money pays
 * for what it was meant for, or goes to the wallet if that can't be paid any more.
 */
export async function settleUnreportedPayments(host: Host): Promise<void> {
  const where: [string, '==', boolean][] = [['isOpen', '==', true]];
  const open = await host.db.query<StartedPayment>('begunPayments', { where });
  while (open.length) {
    const settled = open.splice(0, AT_ONCE).map(async (begun) => {
      await settle(host, begun).catch((error: unknown) => host.log(error, begun.path));
    });
    await Promise.all(settled);
  }
}

async function settle(host: Host, { path, data }: Doc<StartedPayment>): Promise<void> {
  const { mode, ref, userId, createdAt, purpose = {} } = data;
  const age = host.now().getTime() - createdAt.getTime();
  // Wait for an hour, because the phone may still report the payment.
  if (age < HOUR) return;
  const details = { [gatewayDefinitions[mode].reference]: ref };
  const proof = await findConfirmedPayment(host, userId, mode, details, [ref]);
  if (!proof) {
    if (age > 24 * HOUR) await host.db.update(path, { isOpen: false });
    return;
  }
  if (purpose.note) {
    await payBooking(host, userId, { ...purpose.note, mode, details: proof.details });
    return;
  }
  const found = purpose.order && (await host.db.get<Order>(`orders/${purpose.order.id}`));
  const order = found?.data.userId === userId ? found : undefined;
  await usePayment(host, userId, proof, purpose.order, order);
}

import { mayTake, type StepAnswer } from '../../common/order-steps.ts';
import { answerOf, type Person, refused } from '../calls/callers.ts';
import { sayTo } from '../chat.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';

/** The staff, or the agent who brings it, have the store ask its customer to pay online: once for each `request`. */
export async function requestPayment(
  host: Host,
  id: string,
  person: Person,
  request: string,
): Promise<StepAnswer> {
  const order = (await host.db.get<Order>(`orders/${id}`))?.data;
  if (!order) throw refused();
  const verdict = mayTake(person, order, 'askForPayment');
  if (verdict !== 'yes') return answerOf(verdict);
  const { orderId, userId } = order;
  const message = { type: 'order', status: 'PaymentRequest', orderId };
  await sayTo(host, userId, `pay-${id}-${request}`, message);
  return { status: 'done' };
}

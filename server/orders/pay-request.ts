import { checkOrderStep, type OrderStepResult } from '../../common/order-steps.ts';
import { permissionDenied, type Person, toStepResult } from '../calls/callers.ts';
import { sendOrderMessage } from '../chat.ts';
import type { Host } from '../host.ts';
import { ensureOrderRegistered } from './register.ts';

/**
 * Asks the customer in the chat to pay online. The staff and the order's agent can do this; while a request is open, no other is
 * sent.
 */
export async function requestPayment(
  host: Host,
  id: string,
  person: Person,
): Promise<OrderStepResult> {
  const order = (await ensureOrderRegistered(host, id))?.data;
  if (!order) throw permissionDenied();
  const verdict = checkOrderStep(person, order, 'askForPayment');
  if (verdict !== 'yes') return toStepResult(verdict);
  await sendOrderMessage(host, id, 'PaymentRequest');
  return { status: 'done' };
}

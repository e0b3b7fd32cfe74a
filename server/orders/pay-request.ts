import { checkOrderStep, type StepAnswer } from '../../common/order-steps.ts';
import { answerOf, permissionDenied, type Person } from '../calls/callers.ts';
import { sendOrderMessage } from '../chat.ts';
import type { Host } from '../host.ts';
import { registered } from './register.ts';

/** The staff, or the agent who brings it, have the store ask its customer to pay online: once, as long as that isn't answered. */
export async function requestPayment(host: Host, id: string, person: Person): Promise<StepAnswer> {
  const order = (await registered(host, id))?.data;
  if (!order) throw permissionDenied();
  const verdict = checkOrderStep(person, order, 'askForPayment');
  if (verdict !== 'yes') return answerOf(verdict);
  await sendOrderMessage(host, id, 'PaymentRequest');
  return { status: 'done' };
}

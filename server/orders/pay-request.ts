import { checkOrderStep, type StepAnswer } from '../../common/order-steps.ts';
import { answerOf, type Person, refused } from '../calls/callers.ts';
import { tellOfOrder } from '../chat.ts';
import type { Host } from '../host.ts';
import { registered } from './register.ts';

/** The staff, or the agent who brings it, have the store ask its customer to pay online: once, as long as that isn't answered. */
export async function requestPayment(host: Host, id: string, person: Person): Promise<StepAnswer> {
  const order = (await registered(host, id))?.data;
  if (!order) throw refused();
  const verdict = checkOrderStep(person, order, 'askForPayment');
  if (verdict !== 'yes') return answerOf(verdict);
  await tellOfOrder(host, id, 'PaymentRequest');
  return { status: 'done' };
}

import { latinDigits } from '../../common/digits.ts';
import { type DeliveryRules, servesPincode } from '../../common/money.ts';
import { checkOrderStep } from '../../common/order-steps.ts';
import type { Caller, Host } from '../host.ts';
import { type Order, readFields } from '../records.ts';
import { expectId, expectRecord, expectText, isRecord } from '../calls/arguments.ts';
import { readCurrentDeliveryRules } from '../orders/checkout.ts';
import { expectAgent, permissionDenied } from '../calls/callers.ts';

const settings = (host: Host) => readFields<DeliveryRules>(host.db, 'features/delivery');

/** What the store says about deliveries by one of its ways, but for the pincodes: there can be thousands, and lines are slow. */
export async function getSettings(host: Host, argument: unknown) {
  const { option } = isRecord(argument) ? argument : {};
  const { deliveryPincodes: _, ...rules } = await readCurrentDeliveryRules(host, option);
  return rules;
}

/** Whether the store delivers there. */
export async function checkPincode(host: Host, argument: unknown) {
  const typed = expectText(expectRecord(argument)['pincode'], 'The pincode');
  const pincode = latinDigits(typed).trim();
  return { isServed: servesPincode(await settings(host), pincode) };
}

/** The first agent who accepts an offered order gets it; the others' offers go by themselves. */
export async function acceptNearbyOrder(host: Host, argument: unknown, caller: Caller) {
  const asked = expectRecord(argument);
  const person = await expectAgent(host, caller);
  const { uid } = person;
  if (asked['uid'] !== uid) throw permissionDenied();
  const path = `orders/${expectId(asked['orderId'], 'The order')}`;
  const offer = `users/${uid}/nearbyOrders/${expectId(asked['orderId'], 'The order')}`;
  const status = await host.db.transaction(async (documents) => {
    const [order, offered] = await Promise.all([documents.get<Order>(path), documents.get(offer)]);
    if (!order) return false;
    const verdict = checkOrderStep(person, order.data, 'takeOver');
    // Asked again, the one who got it hears the same.
    if (verdict !== 'yes' || !offered) return verdict === 'done';
    documents.update(path, { deliveryAgentId: uid, deliveryStatus: 'notStarted' });
    return true;
  });
  await host.db.delete(offer);
  return { status };
}

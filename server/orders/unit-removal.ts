// Takes units off an order that the store can't supply. The staff, the order's agent and the vendors can report them.
import type { UnitsByLine } from '../../common/order-amounts.ts';
import { checkOrderStep, type OrderStepResult, roleInOrder } from '../../common/order-steps.ts';
import { fillSentence } from '../../common/sentences.ts';
import { isPackedWithOrder } from '../../common/available-lines.ts';
import { hasNoGoodsLeft } from '../../common/amount-due.ts';
import { permissionDenied, type Person, toStepResult } from '../calls/callers.ts';
import { sendOrderMessage } from '../chat.ts';
import type { Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Line, Order } from '../records.ts';
import { isPaidFor } from './subscriptions-and-membership.ts';
import { prepareOrderChange } from './order-change.ts';
import { ensureOrderRegistered } from './register.ts';
import { cancelledByText } from './steps.ts';
import { type OrderWithLedger, readOrderWithLedger } from './order-value.ts';

/** Who took the units off, as in "Anita (Store)". */
type PersonAndRole = string;

/**
 * Returns all unavailable units of the order. Unavailable units never come back, because the customer may have got a refund for
 * them.
 */
function unavailableUnits(order: Order, requestedUnits: UnitsByLine): UnitsByLine {
  const units = order.products.map((line, position) => {
    const unitsBefore = order.unavailable?.[position] ?? 0;
    // Subscriptions and memberships that have been paid for are settled when they end, so nothing is taken off them.
    const isRunning = !isPackedWithOrder(order, line) && isPaidFor(order);
    return isRunning
      ? unitsBefore
      : Math.max(unitsBefore, Math.min(line.quantity, requestedUnits[position] ?? 0));
  });
  return Object.fromEntries([...units.entries()].filter(([, unavailable]) => unavailable > 0));
}

/** Returns the line with its unavailable units in `vendorStatus`, where the vendor sees them. */
const updateVendorStatus = (line: Line, unavailable = 0): Line => {
  const { vendorStatus, quantity } = line;
  if (!vendorStatus || unavailable <= vendorStatus.unavailableQty) return line;
  const status = unavailable === quantity ? 'cancelled' : vendorStatus.status;
  return { ...line, vendorStatus: { ...vendorStatus, unavailableQty: unavailable, status } };
};

/**
 * Prepares to take units off an order. The returned function does it, and returns whether the order was cancelled because nothing
 * is left. The order has to be read in the same transaction.
 */
export async function prepareUnitRemoval(
  documents: Transaction,
  { order, ...others }: OrderWithLedger,
  units: UnitsByLine,
  cancelledBy: PersonAndRole,
): Promise<() => boolean> {
  const unavailable = unavailableUnits(order.data, units);
  const products = order.data.products.map((line, index) =>
    updateVendorStatus(line, unavailable[index]),
  );
  const isOver = hasNoGoodsLeft(order.data, unavailable);
  const write = await prepareOrderChange(
    documents,
    {
      ...others,
      order: { ...order, data: { ...order.data, products } },
      // From now on, the customer can't replace the order with a new version.
      ledger: { ...others.ledger, isTouched: true },
    },
    { unavailable },
    isOver
      ? {
          status: 'Cancelled',
          cancelData: { reason: fillSentence('notAvailable'), by: cancelledBy },
        }
      : {},
  );
  return () => {
    write();
    return isOver;
  };
}

/** Whether all these units have already been taken off. */
export const areUnitsRemoved = ({ products, unavailable }: Order, units: UnitsByLine): boolean =>
  products.every((_, index) => (unavailable?.[index] ?? 0) >= (units[index] ?? 0));

/** Takes units off an order; safe to retry. */
export async function removeUnits(
  host: Host,
  id: string,
  units: UnitsByLine,
  person: Person,
): Promise<OrderStepResult> {
  await ensureOrderRegistered(host, id);
  let isCancelled = false;
  const result = await host.db.transaction(async (documents): Promise<OrderStepResult> => {
    isCancelled = false;
    const orderWithLedger = await readOrderWithLedger(documents, id);
    if (!orderWithLedger) throw permissionDenied();
    const { data } = orderWithLedger.order;
    const verdict = checkOrderStep(person, data, 'takeOff');
    if (verdict !== 'never' && areUnitsRemoved(data, units)) return toStepResult('done');
    if (verdict !== 'yes') return toStepResult(verdict);
    const cancelledBy = cancelledByText(person, roleInOrder(person, data)!);
    const write = await prepareUnitRemoval(documents, orderWithLedger, units, cancelledBy);
    isCancelled = write();
    return toStepResult('done');
  });
  if (isCancelled) await sendOrderMessage(host, id, 'Cancelled');
  return result;
}

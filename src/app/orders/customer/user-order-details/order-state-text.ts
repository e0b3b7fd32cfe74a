import { isPaymentReceived } from '../../../../../common/payment.ts';
import { cashDue, cashOrTransferAmount } from '../../../../../common/amount-due.ts';
import type { Label } from '../../../core/language/label.service';
import { type LabelledAmount, paymentNotes } from '../../../payment/payment-notes';
import { type Order, hasEndedEarly, isStorePickup, mustPayInApp, statusLabel } from '../../order';

const toPayLabel = 'USER_ORDER_DETAILS.to_pay_msg';

/** Returns the order's status in a few words, or that the order waits for the customer's payment. */
export function orderHeading(order: Order): LabelledAmount {
  const label =
    mustPayInApp(order) && order.status !== 'Dispatched' ? toPayLabel : getStatusLabel(order);
  return { label, amount: cashDue(order) };
}

function getStatusLabel(order: Order): Label {
  const { orderType, status, totalAmountToPaid } = order;
  if (status === 'Dispatched') {
    return isStorePickup(order)
      ? 'USER_ORDER_DETAILS.ready_to_pick_up'
      : 'USER_ORDER_DETAILS.on_its_way';
  }
  if (status !== 'Pending') return statusLabel(order, status);
  return orderType === 'quotation' && !totalAmountToPaid
    ? 'USER_ORDER_DETAILS.waits_for_price'
    : 'USER_ORDER_DETAILS.waits_for_store';
}

export const paidLabel = 'USER_ORDER_DETAILS.payment_is_successful';

/** Returns what was paid, is due or was refunded, with the amounts. Leaves out what the heading already says. */
export function describeOrderPayment(order: Order): LabelledAmount[] {
  const { heldBack, payment } = order;
  const amount = cashOrTransferAmount(order);
  const notes = paymentNotes(order, 'customer', { amount, hasEndedEarly: hasEndedEarly(order) });
  if (mustPayInApp(order) && order.status === 'Dispatched')
    notes.push({ label: toPayLabel, amount: cashDue(order) });
  if (payment.mode === 'cash' && !payment.completed && !hasEndedEarly(order)) {
    notes.push({ label: getCashLabel(order), amount });
  }
  if (heldBack) {
    notes.push({ label: 'USER_ORDER_DETAILS.refund_after_cash_msg', amount: heldBack.amount });
  }
  return isPaymentReceived(order) && !hasEndedEarly(order)
    ? [{ label: paidLabel, amount }, ...notes]
    : notes;
}

function getCashLabel(order: Order): Label {
  if (order.status === 'Delivered') return 'USER_ORDER_DETAILS.not_noted_msg';
  return isStorePickup(order)
    ? 'USER_ORDER_DETAILS.pay_at_pickup'
    : 'USER_ORDER_DETAILS.pay_to_delivery_agent';
}

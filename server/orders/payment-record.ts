// What an order says of its payment.
import { rounded } from '../../common/money.ts';
import type { Fields } from '../db.ts';
import type { Order } from '../records.ts';
import type { Amounts } from './amounts.ts';
import type { Proof } from '../gateways/proof.ts';

/** "cash", "wallet", or what a gateway has confirmed. */
export type Way = 'cash' | 'wallet' | Proof;

export function orderChanges(order: Order, amounts: Amounts, way: Way): Fields {
  const { walletAmount, cashbackAmount, taxChange } = amounts;
  const cod = rounded(amounts.due - amounts.online);
  return {
    payment: paymentRecord(amounts, way),
    walletAmount,
    cashbackAmount,
    walletDeducted: walletAmount + cashbackAmount > 0,
    extraChargeOnPayment: amounts.fee,
    totalAmountToPaid: amounts.total,
    defaultGst: (order.defaultGst ?? 0) + taxChange,
    deliveryGstObj: {
      ...order.deliveryGstObj,
      extraChargeGst: (order.deliveryGstObj?.extraChargeGst ?? 0) + taxChange,
    },
    ...(typeof way === 'object' &&
      cod > 0 && {
        partialPayment: {
          status: true,
          cod,
          online: { amount: amounts.online, completed: true, mode: way.mode, details: way.details },
        },
      }),
    ...(order.autoConfirmOrder && order.status === 'Pending' && { status: 'Confirmed' }),
  };
}

function paymentRecord({ walletAmount, cashbackAmount, due, online }: Amounts, way: Way): Fields {
  if (way === 'wallet') {
    const details = { walletAmount, cashbackAmount };
    return { completed: true, mode: 'wallet', details, status: 'completed' };
  }
  const cash = way === 'cash' ? due : rounded(due - online);
  if (way === 'cash' || cash > 0) {
    return { completed: false, mode: 'cash', details: { amount: cash } };
  }
  return { completed: true, mode: way.mode, details: way.details, status: 'completed' };
}

/** Dates travel as texts; an empty one means that none was chosen. */
export function schedule({ scheduledDate, scheduledTime }: Partial<Order>): Fields {
  const date = new Date(scheduledDate || Number.NaN);
  return {
    ...(scheduledDate !== undefined && {
      scheduledDate: Number.isNaN(date.getTime()) ? '' : date,
    }),
    ...(scheduledTime !== undefined && { scheduledTime }),
  };
}

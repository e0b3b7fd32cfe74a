import { roundToCents } from '../../../../common/money.ts';
import { amountAfterWallet } from '../../../../common/amount-due.ts';
import { isPaymentReceived } from '../../../../common/payment.ts';
import { type Order, hasEndedEarly, isStorePickup, itemsTax, listPriceWithoutTax } from '../order';

/** The screens that show an order's price, by their section of labels. */
export type PriceLabelSection =
  | 'AUTO_CONFIRM_PAYMENT'
  | 'ORDER_PAYMENT'
  | 'USER_ORDER_DETAILS'
  | 'ORDER_DETAILS';

export interface PriceDetailsRow {
  /** The key of a label, or a name that the store chose. */
  title: { label: string } | { name: string };
  couponName?: string;
  /** Negative if it lowers the price. Undefined if delivery is free. */
  amount?: number;
  kind?: 'saving' | 'total';
}

/** Returns how much the unavailable units have lowered the total. */
const unavailablePrice = ({ unavailablePrice: price = 0, stillInTotal = 0 }: Order): number =>
  roundToCents(price - stillInTotal);

/** Returns the rows of an order's price card. Rows without an amount are left out, except for delivery or pickup. */
export function createPriceRows(
  order: Order,
  section: PriceLabelSection,
  taxType: string,
): PriceDetailsRow[] {
  const createLabel = (key: string) => ({ label: `${section}.${key}` });
  const isPaying = section === 'AUTO_CONFIRM_PAYMENT' || section === 'ORDER_PAYMENT';
  const { extraChargeOnOrder, extraChargeOnPayment } = order;
  const chargeRows: PriceDetailsRow[] = [
    createSavingRow(createLabel('offer_discount'), order.discountOnMrp),
    {
      ...createSavingRow(createLabel('coupon_discount'), order.couponDiscount),
      couponName: isPaying ? '' : order.couponName,
    },
    createSavingRow({ label: 'ORDER_SUMMARY.membership_discount' }, order.membershipDiscount),
    createSavingRow({ label: 'CREATE_ORDER.additional_discount' }, order.additionalDiscount),
    {
      title: createTitle(extraChargeOnOrder?.name, 'ORDER_SUMMARY.extra_charge'),
      amount: extraChargeOnOrder?.charge,
    },
    {
      title: createTitle(extraChargeOnPayment?.name, 'SHARED.payment_gateway_charge'),
      amount: extraChargeOnPayment?.charge,
    },
    { title: { label: 'SHARED.add_ons_price' }, amount: order.totalAddonsPrice },
    { title: { name: taxType }, amount: order.defaultGst && itemsTax(order) },
  ];
  const unavailableRow: PriceDetailsRow = {
    title: { label: 'USER_ORDER_DETAILS.total_unavailable' },
    amount: -unavailablePrice(order),
  };
  const createTotalRow = (amount: number): PriceDetailsRow => ({
    title: createLabel('total_amount'),
    amount,
    kind: 'total',
  });

  const rows: PriceDetailsRow[] = [
    { title: createLabel('total_mrp'), amount: listPriceWithoutTax(order) },
    ...chargeRows.filter(hasAmount),
    isStorePickup(order)
      ? { title: createLabel('store_pickup_charges'), amount: order.storePickupObj?.charges }
      : { title: createLabel('delivery'), amount: order.delivery || undefined },
    ...[unavailableRow].filter(hasAmount),
  ];
  // At checkout, the wallet's part is shown in a section of its own. Later, it is listed above the amount to pay.
  if (section === 'AUTO_CONFIRM_PAYMENT') return [...rows, createTotalRow(order.totalAmountToPaid)];
  if (section === 'ORDER_PAYMENT')
    return [...rows, ...createWalletRows(order), createTotalRow(amountAfterWallet(order))];
  return [
    ...rows,
    createTotalRow(order.totalAmountToPaid),
    ...createPaymentRows(order, createLabel),
  ];
}

const createTitle = (name: string | undefined, label: string): PriceDetailsRow['title'] =>
  name ? { name } : { label };

const hasAmount = ({ amount }: PriceDetailsRow): boolean => Boolean(amount);

const createSavingRow = (title: PriceDetailsRow['title'], amount = 0): PriceDetailsRow => ({
  title,
  amount: -amount,
  kind: 'saving',
});

function createWalletRows(order: Order): PriceDetailsRow[] {
  const { walletDeducted, walletAmount = 0, cashbackAmount = 0 } = order;
  if (!walletDeducted) return [];
  return [
    { title: { label: 'USER_ORDER_DETAILS.wallet_amount' }, amount: -walletAmount },
    { title: { label: 'USER_ORDER_DETAILS.cashback_used' }, amount: -cashbackAmount },
  ].filter(hasAmount);
}

/** Returns the rows below the total, if the order is paid in several ways: each part, and the amount that is left. */
function createPaymentRows(
  order: Order,
  createLabel: (key: string) => PriceDetailsRow['title'],
): PriceDetailsRow[] {
  const { partialPayment: split } = order;
  const onlineAmount = split?.status && split.online.completed ? split.online.amount : 0;
  const paymentRows: PriceDetailsRow[] = [
    ...createWalletRows(order),
    { title: { label: 'USER_ORDER_DETAILS.paid_online' }, amount: -onlineAmount },
  ].filter(hasAmount);
  // Nobody has to pay the rest of an order that was cancelled, rejected or returned. A transfer may never arrive.
  const hasPaid = isPaymentReceived(order);
  if (paymentRows.length === 0 || (hasEndedEarly(order) && !hasPaid)) return paymentRows;
  const remainingAmount = paymentRows.reduce(
    (sum, { amount = 0 }) => sum + amount,
    order.totalAmountToPaid,
  );
  if (roundToCents(remainingAmount) === 0) return paymentRows;
  // Items were taken off after this part had been paid, so the difference was refunded to the wallet.
  if (remainingAmount < 0) {
    return [
      ...paymentRows,
      { title: { label: 'USER_ORDER_DETAILS.went_back' }, amount: roundToCents(-remainingAmount) },
    ];
  }
  return [
    ...paymentRows,
    { title: createLabel(hasPaid ? 'amount_paid' : 'amount_payable'), amount: remainingAmount },
  ];
}

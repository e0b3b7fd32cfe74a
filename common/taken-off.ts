// What an order costs without the units that the store can't supply.
import { goodsValue, rounded } from './money.ts';
import type { LineRecord, OrderRecord } from './records.ts';

/** Units by the line's position. */
export type Units = Record<string, number>;

type Goods = Pick<
  OrderRecord<unknown, LineRecord>,
  'products' | 'unavailable' | 'defaultGst' | 'additionalDiscount'
>;

/** What the customer pays for these units of a line: a gift costs nothing, and discounts count for every unit alike. */
export function unitsWorth(
  { products, defaultGst = 0, additionalDiscount = 0 }: Goods,
  position: number,
  units: number,
): number {
  const line = products[position]!;
  const { addOns, couponDiscount = 0, membershipDiscount = 0 } = line;
  const taxed = defaultGst > 0;
  const full = goodsValue([{ ...line, quantity: units }], taxed);
  const extras =
    (addOns?.totalPrice ?? 0) - Math.max(0, couponDiscount) - Math.max(0, membershipDiscount);
  // The staff's own discount counts for all lines alike.
  const goods = goodsValue(products, taxed);
  const paid = goods > 0 ? 1 - Math.min(1, additionalDiscount / goods) : 1;
  return Math.max(0, rounded((full + (extras / line.quantity) * units) * paid));
}

/** What the customer saves when these units are missing, beside those that were before. */
export const newlyUnavailable = (order: Goods, unavailable: Units): number =>
  rounded(
    order.products.reduce((sum, _line, position) => {
      const units = (unavailable[position] ?? 0) - (order.unavailable?.[position] ?? 0);
      return units > 0 ? sum + unitsWorth(order, position, units) : sum;
    }, 0),
  );

/** A gift alone is no order. */
export const isNothingLeft = ({ products }: Pick<Goods, 'products'>, unavailable: Units): boolean =>
  products.every(
    ({ orderType, quantity }, position) =>
      orderType === 'free' || (unavailable[position] ?? 0) >= quantity,
  );

interface Paid {
  autoConfirmOrder?: boolean;
  payment?: {
    completed?: boolean;
    mode?: string | null;
    details?: { amount?: number } | null;
  };
}

/** What a paid order lacks goes back to the wallet; its total stays. In cash, less is collected. */
export const keepsTotal = ({ autoConfirmOrder, payment }: Paid): boolean =>
  autoConfirmOrder === true && payment?.completed === true && payment.mode !== 'cash';

/** What the total still has of the missing units' price: they were paid for by then, and their money goes back. */
export const stillInTotal = (
  order: Paid & Pick<OrderRecord<unknown, LineRecord>, 'stillInTotal' | 'unavailablePrice'>,
): number => order.stillInTotal ?? (keepsTotal(order) ? (order.unavailablePrice ?? 0) : 0);

type Amounts = Pick<
  OrderRecord<unknown, LineRecord>,
  'totalAmountToPaid' | 'walletAmount' | 'cashbackAmount'
>;

/** What is left when wallet and cashback are taken off. */
export const amountLeft = ({
  totalAmountToPaid,
  walletAmount = 0,
  cashbackAmount = 0,
}: Amounts): number => totalAmountToPaid - walletAmount - cashbackAmount;

/** What the customer pays outside the app: in cash, or by a transfer. */
export const outsideAmount = (order: Amounts & Paid): number =>
  order.payment?.details?.amount ?? amountLeft(order);

/** What is still to be collected in cash, also from a customer who hasn't chosen yet how to pay. */
export function cashDue(order: Amounts & Paid & { walletDeducted?: boolean }): number {
  const { payment, totalAmountToPaid, walletDeducted } = order;
  if (payment?.completed) return 0;
  if (payment?.mode === 'cash') return Math.max(0, rounded(outsideAmount(order)));
  // Until the wallet has given its part, that is only a wish.
  return Math.max(0, rounded(walletDeducted ? amountLeft(order) : totalAmountToPaid));
}

// What the store's settings say of paying for an order.
import { type ExtraCharge, rounded } from '../../common/money.ts';
import { feeField, isCashAllowed, usableWallet, type WalletRules } from '../../common/payment.ts';
import { planSettings } from '../plan.ts';
import { isId } from '../calls/arguments.ts';
import { type GatewayName, providers } from '../gateways/all.ts';
import type { Host } from '../host.ts';
import { type Line, type Order, type PaymentSettings, read, type User } from '../records.ts';
import { walletOf } from '../wallet.ts';
import type { PayRules } from './amounts.ts';
import type { Coupon } from './coupon.ts';

export async function payRules(
  host: Host,
  mode: 'cash' | 'wallet' | 'none' | GatewayName,
  /** What is paid, where a part may be left for cash. */
  order?: InCash,
): Promise<PayRules> {
  const hasFee = mode !== 'wallet' && mode !== 'none' && mode !== 'cash';
  const [info, wallet, gateway, isSplit] = await Promise.all([
    read<PaymentSettings>(host.db, 'payment/info'),
    read<WalletRules>(host.db, 'settings/wallet'),
    hasFee ? read<Record<string, ExtraCharge>>(host.db, `payment/${mode}`) : undefined,
    hasFee && order !== undefined && takesCash(host, order),
  ]);
  return {
    wallet,
    fee: hasFee ? gateway?.[feeField(mode)] : mode === 'cash' ? info.extraCharge : undefined,
    cashFee: info.extraCharge,
    codPercent: isSplit ? (info.codPercentage ?? 100) : 100,
  };
}

/** Whether the customer will find any way to pay the whole order. */
export async function canBePaid(host: Host, order: Order): Promise<boolean> {
  const [info, isCash] = await Promise.all([
    read<PaymentSettings>(host.db, 'payment/info'),
    allowsCash(host, order),
  ]);
  if (info.upiManual?.active || info.custom?.active) return true;
  if (isCash) return true;
  const [rules, customer, ...gateways] = await Promise.all([
    read<WalletRules>(host.db, 'settings/wallet'),
    read<User>(host.db, `users/${order.userId}`),
    ...Object.keys(providers).map((name) =>
      read<{ active: boolean; missing: string[] }>(host.db, `payment/${name}`),
    ),
  ]);
  if (gateways.some(({ active, missing }) => active && !missing?.length)) return true;
  const total = order.totalAmountToPaid;
  const { walletAmount, cashbackAmount } = usableWallet(total, walletOf(customer), rules);
  return rounded(total - walletAmount - cashbackAmount) <= 0;
}

const isSubscription = ({ orderType }: Line) => orderType === 'subscription';

type InCash = Pick<Order, 'couponId' | 'products'>;

/** Whether the whole order may be paid in cash: who may pay a part so has to pay the rest beforehand. */
export async function allowsCash(host: Host, order: InCash): Promise<boolean> {
  const { codPercentage = 100 } = await read<PaymentSettings>(host.db, 'payment/info');
  return codPercentage === 100 && takesCash(host, order);
}

async function takesCash(host: Host, order: InCash): Promise<boolean> {
  const [info, plans, coupon] = await Promise.all([
    read<PaymentSettings>(host.db, 'payment/info'),
    order.products.some(isSubscription) ? planSettings(host) : undefined,
    isId(order.couponId)
      ? read<Coupon>(host.db, `features/coupons/codes/${order.couponId}`)
      : undefined,
  ]);
  if (plans && !plans.isCashAllowed) return false;
  return isCashAllowed(info.isCod, order.products, coupon?.codAvailable ?? true);
}

// How an order's total is paid: the fee of a payment mode, wallet and cashback, a part in cash.
import { calculateCharge, type ExtraCharge, roundToCents } from './money.ts';

/** What a payment at a provider is for. The store remembers it, should no phone come to tell that it was made. */
export interface PaymentPurpose {
  /** With what else pays for it. */
  order?: {
    id: string;
    walletAmount?: number;
    cashbackAmount?: number;
    partialPayment?: { status: boolean };
  };
  /** Of anything else: what the store is then told, but for the provider's own record. */
  note?: PaymentNote;
}

/** How somebody pays for a booking, or for a subscription that is bought alone. The store works out the rest. */
export interface PaymentNote {
  /** One of these two. */
  bookingId?: string;
  subscriptionId?: string;
  /** "cash", "wallet", "upiManual", "custom" or a provider. */
  mode: string;
  /** What the customer takes from the wallet. */
  walletAmount?: number;
  cashbackAmount?: number;
  /** A part is left for cash. */
  isSplit?: boolean;
  /** What the customer has read that this way to pay costs. */
  fee?: number;
  /** The provider's own record of what it has taken. */
  details?: object;
  /** Of a transfer: what the customer has to show of it. */
  screenshot?: string;
  optionName?: string;
  textDetails?: string;
}

/** Whether something can be paid: its time may have gone to somebody else, and another phone may have paid. */
export type PaymentState = 'open' | 'changed' | 'full' | 'rejected';

/** What has come of a payment. */
export type PaymentOutcome =
  /** It is paid, or will be in cash. */
  | 'settled'
  /** What a provider has taken couldn't be used, and is in the customer's wallet. */
  | 'inWallet'
  /** The store has rejected what a transfer was made for. It looks for the money, and gives it back. */
  | 'goesBack'
  /** Nothing was taken, here and below: this way to pay costs more by now than the customer has read. */
  | 'price'
  | Exclude<PaymentState, 'open'>
  | 'failed';

/** The customer shows that it is paid; the store has that money only when the staff say so. */
export const isManualTransfer = (mode?: string | null): boolean =>
  mode === 'upiManual' || mode === 'custom';

interface Paid {
  payment?: { completed?: boolean; mode?: string | null; received?: boolean };
}

/** Whether the store has the money. */
export const isPaymentReceived = ({ payment }: Paid): boolean =>
  payment?.completed === true && (!isManualTransfer(payment.mode) || payment.received === true);

/** The customer has told of a transfer, and nobody has looked for the money yet. What is off by then has to give it back. */
export const isTransferUnchecked = ({ payment }: Paid): boolean =>
  payment?.completed === true && isManualTransfer(payment.mode) && payment.received === undefined;

interface Priced {
  totalAmountToPaid: number;
  extraChargeOnPayment?: { charge?: number };
}

/** An order's total without the fee of a payment. */
export const totalWithoutFee = ({ totalAmountToPaid, extraChargeOnPayment: fee }: Priced): number =>
  roundToCents(totalAmountToPaid - (fee?.charge ?? 0));

export interface WalletBalances {
  balance: number;
  cashback: number;
}

export interface WalletRules {
  active?: boolean;
  minOrderAmnt?: number;
  maxWalletAmntPerOrder?: number;
  /** What a new customer finds in the wallet. */
  newUserWalletAmnt?: number;
}

/** Where a provider's settings hold the rule of its fee: "extraChargePaytm". */
export const feeField = (gateway: string): string =>
  `extraCharge${gateway.charAt(0).toUpperCase()}${gateway.slice(1)}`;

/** What wallet and cashback can cover of a total. Cashback goes first; only it is bounded by the store. */
export function usableWallet(
  total: number,
  purse: WalletBalances,
  rules: WalletRules,
): WalletParts {
  if (!rules.active) return { walletAmount: 0, cashbackAmount: 0 };
  const cashbackAmount =
    total < (rules.minOrderAmnt ?? 0)
      ? 0
      : Math.min(total, purse.cashback, rules.maxWalletAmntPerOrder || 1000);
  return { walletAmount: Math.min(total - cashbackAmount, purse.balance), cashbackAmount };
}

/** What comes from the wallet. */
export interface WalletParts {
  walletAmount: number;
  cashbackAmount: number;
}

/** A way to pay the rest. */
export interface PayWay {
  fee?: ExtraCharge;
  /** Of a payment in two parts, in per cent: so much is paid in cash, the rest now. */
  cashPercent?: number;
}

export interface PayParts extends WalletParts {
  fee: { charge: number; name: string };
  /** All that comes from outside the store, with the fee. */
  due: number;
  /** What of it is paid now; of a payment in two parts, the one in cash bears the fee. */
  online: number;
}

/** Splits the amount left to pay between cash on delivery and a payment now. */
export function splitPayment(left: number, codPercent: number): { cod: number; online: number } {
  const cod = roundToCents((left * codPercent) / 100);
  return { cod, online: roundToCents(left - cod) };
}

/** How a total without fee is paid: from the wallet first, and the rest in one way, but for what was paid before. */
export function calculatePayment(
  total: number,
  { walletAmount, cashbackAmount }: WalletParts,
  { fee: rule, cashPercent }: PayWay = {},
  paidBefore = 0,
): PayParts {
  const left = roundToCents(total - walletAmount - cashbackAmount);
  // Where nothing is left to pay, no way to pay costs anything.
  const charge = left <= 0 ? 0 : roundToCents(calculateCharge(left, rule));
  const fee = { charge, name: rule?.chargeName ?? '' };
  const due = Math.max(0, roundToCents(left + fee.charge - paidBefore));
  const online = cashPercent === undefined ? due : splitPayment(left, cashPercent).online;
  return { walletAmount, cashbackAmount, fee, due, online };
}

/** How the shop takes money, `payment/info`. */
export interface PaymentRules {
  isCod?: boolean;
  /** So much of it customers may pay in cash, in per cent; without it, all. */
  codPercentage?: number;
  upiManual?: { active?: boolean };
  custom?: { active?: boolean };
}

/** What is to be paid. */
export interface Payable {
  lines: { orderType?: string; isCod?: boolean }[];
  /** False with a coupon that allows no cash. */
  codAvailable?: boolean;
  /** A subscription that is bought by itself: each of its deliveries asks for its own cash. */
  isPlanAlone?: boolean;
}

/** Beside the wallet and the providers that the shop has. */
export interface WaysToPay {
  /** All of it, when it comes. */
  cash: boolean;
  /** So many per cent, when the rest is paid now. */
  cashPart?: number;
  upiManual: boolean;
  custom: boolean;
}

/** In which ways something can be paid. Screens offer what this says, and the store takes nothing else. */
export function waysToPay(
  { lines, codAvailable = true, isPlanAlone = false }: Payable,
  { isCod, codPercentage = 100, upiManual, custom }: PaymentRules,
  plans: { isCashAllowed?: boolean } = {},
): WaysToPay {
  const takesCash =
    isCod === true &&
    codAvailable &&
    lines.every(
      ({ orderType, isCod: isAllowed }) =>
        isAllowed !== false &&
        orderType !== 'membership' &&
        (orderType !== 'subscription' || plans.isCashAllowed === true),
    );
  const isPart = codPercentage > 0 && codPercentage < 100 && !isPlanAlone;
  return {
    // Who takes only a part in cash wants the rest beforehand.
    cash: takesCash && codPercentage >= 100,
    ...(takesCash && isPart && { cashPart: codPercentage }),
    // Nobody would look for a transfer that has begun a subscription.
    upiManual: upiManual?.active === true && !isPlanAlone,
    custom: custom?.active === true && !isPlanAlone,
  };
}

import { computed, inject, signal } from '@angular/core';
import { type ExtraCharge, roundToCents } from '../../../common/money.ts';
import { recalculateAmounts } from '../../../common/order-amounts.ts';
import {
  type PayParts,
  type WalletBalances,
  type WalletRules,
  calculatePayment,
  feeField,
  splitPayment,
  totalWithoutFee,
  usableWallet,
  waysToPay,
} from '../../../common/payment.ts';
import type { SubscriptionSettings } from '../../../common/subscription-plan.ts';
import type { PaymentSettings } from '../../../common/records.ts';
import { ConfigService } from '../core/config.service';
import { LabelService } from '../core/language/label.service';
import { showAmount } from '../core/language/money';
import { UserFacingError } from '../core/dialogs/user-facing-error';
import { CouponCodesService } from '../coupons/coupon-codes.service';
import type { PartialPayment } from '../orders/order';
import { AdminSettingsService } from '../settings/admin-settings.service';
import { walletBalancesOf } from '../wallet/wallet';
import { WalletService } from '../wallet/wallet.service';
import { cashPayment, Gateways, type PaymentMethod } from './gateways/gateways';
import type { PayableOrder } from './payable-order';

/** What the amounts of a payment are worked out from. */
export type AmountDue = Pick<PayableOrder, 'products' | 'totalAmountToPaid'> &
  Partial<
    Pick<
      PayableOrder,
      'cashbackAmount' | 'couponId' | 'extraChargeOnPayment' | 'walletAmount' | 'walletDeducted'
    >
  >;

/** Puts a payment's fee on an order, in place of the one that an earlier attempt has left there. */
export const withPaymentFee = (order: PayableOrder, fee: PayParts['fee']): PayableOrder => ({
  ...order,
  ...recalculateAmounts(order, { fee: fee.charge }),
  extraChargeOnPayment: fee,
});

/** What a payment screen knows of the store's ways to pay, and how its order's total is divided among them. */
export class PaymentAmounts<Due extends AmountDue = PayableOrder> {
  private readonly coupons = inject(CouponCodesService);
  private readonly environment = inject(ConfigService).environment;
  private readonly settings = inject(AdminSettingsService);
  private readonly gateways = inject(Gateways);
  private readonly labels = inject(LabelService);
  private readonly wallet = inject(WalletService);

  readonly order = signal<Due | undefined>(undefined);

  // ---- the store's settings
  readonly paymentInfo = signal<PaymentSettings>({});
  private readonly plans = signal<SubscriptionSettings | undefined>(undefined);
  /** All that the store has, if not for this order. */
  readonly ways = signal<PaymentMethod[]>([]);
  readonly walletRules = signal<WalletRules>({});
  /** They couldn't be read. */
  readonly hasFailed = signal(false);

  // ---- the customer
  readonly purse = computed<WalletBalances>(() => {
    const { balance, cashback } = walletBalancesOf(this.wallet.customer() ?? {});
    return { balance, cashback: Math.max(0, cashback) };
  });
  readonly isCodAvailableForCoupon = signal(true);
  /** Whether the customer wants wallet and cashback to be used. */
  readonly walletUsed = signal(false);
  readonly paymentType = signal<'full' | 'partial'>('full');
  /** How the customer has last begun to pay here; its fee stays on the price card. */
  private readonly way = signal<PaymentMethod | undefined>(undefined);
  /** Which fee is due is known as soon as a part is left for cash. */
  private readonly wayShown = computed(
    () => this.way() ?? (this.isInParts() ? cashPayment : undefined),
  );

  private readonly allowed = computed(() => {
    const lines = this.order()?.products ?? [];
    const codAvailable = this.isCodAvailableForCoupon();
    return waysToPay({ lines, codAvailable }, this.paymentInfo(), this.plans());
  });
  /** How much of the order may be paid in cash, in per cent. */
  readonly codPercent = computed(() => this.allowed().cashPart ?? 100);
  /** The customer pays a part now, and the rest in cash. */
  readonly isInParts = computed(
    () => this.allowed().cashPart !== undefined && this.paymentType() === 'partial',
  );
  readonly offered = computed(() =>
    this.ways().filter(({ gateway, choice }) => {
      // A proof always stands for the whole amount.
      const isWhole = choice === 'cash' || !this.isInParts();
      return gateway !== undefined || (this.allowed()[choice] && isWhole);
    }),
  );

  // ---- the amounts

  readonly price = computed(() => {
    const order = this.order();
    return order ? totalWithoutFee(order) : 0;
  });
  /** The order has had its part from the wallet. */
  readonly isWalletDeducted = computed(() => this.order()?.walletDeducted === true);
  readonly getUsableWalletAmnt = computed(() => {
    const { walletAmount = 0, cashbackAmount = 0 } = this.order() ?? {};
    if (this.isWalletDeducted()) return { walletAmount, cashbackAmount };
    const purse = this.walletUsed() ? this.purse() : { balance: 0, cashback: 0 };
    return usableWallet(this.price(), purse, this.walletRules());
  });
  /** Left to pay after wallet and cashback. */
  readonly getFinalAmount = computed(() => {
    const { walletAmount, cashbackAmount } = this.getUsableWalletAmnt();
    return roundToCents(this.price() - walletAmount - cashbackAmount);
  });
  /** With the fee of the way to pay, as far as that is known. */
  readonly toPay = computed(() => this.chosen(this.wayShown()).due);
  /** How the amount left would be split; its status tells whether the store offers that for this order. */
  readonly partialPayment = computed<PartialPayment>(() => {
    const { cod, online } = splitPayment(this.getFinalAmount(), this.codPercent());
    const status = this.allowed().cashPart !== undefined;
    return { status, cod, online: { amount: online, completed: false } };
  });

  /** For bookings, some providers take no money. */
  constructor(private readonly isForOrders = true) {}

  /**
   * Done when it is known how the store takes money, or that it can't be known. The balances come when they are there, and an
   * order may still be on its way.
   */
  async load(uid: string, found?: Promise<void>): Promise<void> {
    this.wallet.getUserWalletDetails(uid);
    try {
      const [offered, info, rules, plans] = await Promise.all([
        this.isForOrders ? this.gateways.forOrders() : this.gateways.forAnything(),
        this.settings.getPaymentInfoData(),
        this.wallet.getWalletSettings(),
        this.settings.getPlanSettings(),
        found,
      ]);
      const { couponId } = this.order() ?? {};
      if (couponId) {
        const isAvailable = await this.coupons.checkCODAvailabilityOfCoupon(couponId);
        this.isCodAvailableForCoupon.set(isAvailable);
      }
      this.ways.set(offered);
      this.paymentInfo.set(info ?? {});
      this.plans.set(plans);
      this.walletRules.set(rules);
      this.hasFailed.set(info === undefined);
    } catch {
      this.hasFailed.set(true);
    }
  }

  /** Before money moves: fails when the store doesn't take it in this way any more, or asks for more than was `read`. */
  async lookAgain(
    uid: string,
    way: PaymentMethod | undefined,
    read: Pick<PayParts, 'due' | 'online'>,
  ): Promise<void> {
    await this.load(uid);
    if (this.hasFailed()) throw new UserFacingError(this.labels.text('SHARED.some_issue_msg'));
    const isOffered = !way || this.offered().some(({ choice }) => choice === way.choice);
    if (!isOffered) {
      this.way.set(undefined);
      throw new UserFacingError(this.labels.text('SHARED.way_to_pay_gone'));
    }
    const now = this.chosen(way);
    // Of a payment in two parts, the one that is paid now may have grown.
    const more = now.due > read.due ? now.due : now.online;
    if (now.due <= read.due && now.online <= read.online) return;
    // The next tap agrees to it.
    this.way.set(way);
    const price = showAmount(more, this.environment.currencyCode);
    throw new UserFacingError(this.labels.text('BOOKING_SCHEDULE.price_changed', { price }));
  }

  feeOf(chosen: PaymentMethod): ExtraCharge | undefined {
    // It may have changed since the tap.
    const way = this.ways().find(({ choice }) => choice === chosen.choice) ?? chosen;
    if (way.gateway) return way.settings[feeField(way.gateway.name)] as ExtraCharge | undefined;
    return way.choice === 'cash' ? this.paymentInfo().extraCharge : undefined;
  }

  /** How the total is paid in this way. What a proof or the wallet pays bears no fee and isn't split. */
  chosen(way?: PaymentMethod): PayParts & { partialPayment: PartialPayment } {
    const canSplit = way?.gateway !== undefined || way?.choice === 'cash';
    const status = canSplit && this.isInParts();
    const inParts = { fee: this.paymentInfo().extraCharge, cashPercent: this.codPercent() };
    const rules = status ? inParts : { fee: way && this.feeOf(way) };
    const parts = calculatePayment(this.price(), this.getUsableWalletAmnt(), rules);
    return { ...parts, partialPayment: { ...this.partialPayment(), status } };
  }

  /** The order as it is handed on for payment. */
  orderToPay(order: PayableOrder, way?: PaymentMethod): PayableOrder {
    this.way.set(way);
    const { fee, walletAmount, cashbackAmount, partialPayment } = this.chosen(way);
    return { ...withPaymentFee(order, fee), walletAmount, cashbackAmount, partialPayment };
  }

  /** The order for the price card, with the same fee as `toPay`. */
  orderToShow = (order: PayableOrder): PayableOrder =>
    withPaymentFee(order, this.chosen(this.wayShown()).fee);
}

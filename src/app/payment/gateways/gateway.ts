import type { KeyOf } from '../../core/language/label.service';
import type { Type } from '@angular/core';
import type { PaymentPurpose } from '../../../../common/payment.ts';
import type { GatewaySettings } from '../../settings/payment-settings';

/** A row in the list of payment methods. */
export interface PaymentMethodRow {
  /** Unique among all rows. */
  choice: string;
  /** A key in `SHARED`. Without it, the row shows the gateway's title, or the store's name for its own payment method. */
  label?: string;
  picture: string;
}

/** A payment that a gateway has to take. */
export interface Bill<Settings = GatewaySettings> {
  /** In the currency's main unit, such as rupees. */
  amount: number;
  /** The id of the document that is paid for. */
  id: string;
  /** The payment's name at the gateway, if the gateway lets the store choose it. */
  name: string;
  userId: string;
  /** What the payment is for. Each gateway sends it to the server with its first call. */
  purpose?: PaymentPurpose;
  /** The `choice` of the row that the customer tapped. */
  choice: string;
  settings: Settings;
  /** The result of the gateway's form, such as the token of a card. */
  token?: string;
  /** Saves what is needed to look up the payment later. For pages that may take money without the app hearing of it. */
  keep?: (details: object) => Promise<void>;
}

/** The input of the form that some gateways show before the payment. */
export interface GatewayForm<Settings = GatewaySettings> {
  amount: number;
  purpose: PaymentPurpose;
  settings: Settings;
  /** Writes the order, unless that is already done. Returns whether the order is stored. */
  prepare: () => Promise<boolean>;
  /** Completes the payment with the form's result, and tells the customer the outcome. */
  pay: (token: string) => Promise<void>;
}

/**
 * Everything that the app knows about a payment gateway. `Gateways` lists them for every screen that takes money. The server has
 * a file for each gateway too, because it asks the gateway itself whether a payment was made.
 */
export interface Gateway<Settings extends GatewaySettings = GatewaySettings> {
  /** The gateway's name in stored records. */
  readonly name: string;
  readonly title: string;
  readonly rows: PaymentMethodRow[];
  /** Whether the gateway only takes money for orders, not for bookings, subscriptions and wallets. */
  readonly isForOrdersOnly?: boolean;
  /** Whether a payment that seems to have failed may still have taken money. */
  readonly mayHaveTaken?: boolean;
  /** Whether the order names the payment before the server has recorded it, so that staff can find it. */
  readonly isNotedInOrder?: boolean;
  /** The settings that the administrator can edit, besides switching the gateway on, with the keys of their labels. */
  readonly fields: { name: string; label: KeyOf<'ADMIN_PAYMENT_SETTINGS'>; isSecret?: boolean }[];
  /** A screen that the customer fills in before the payment. Its input is `form`. */
  readonly form?: { page: () => Promise<{ default: Type<unknown> }>; cssClass?: string };

  isOffered(settings: Settings): boolean;

  /**
   * Returns the gateway's record of the payment, or undefined if the customer hasn't paid. Call it while the waiting indicator is
   * shown. The indicator is only hidden while a gateway's page is open.
   */
  pay(bill: Bill<Settings>): Promise<object | undefined>;

  /**
   * Looks up a payment that was saved with `keep`. Returns its record if it is paid, or "open" while it still can be. Without
   * this function, the server asks the gateway whether the payment was made.
   */
  find?(kept: object): Promise<object | 'open' | undefined>;
}

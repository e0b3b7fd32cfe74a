import type { KeyOf } from '../../core/language/label.service';
import type { Type } from '@angular/core';
import type { PaymentPurpose } from '../../../../common/payment.ts';
import type { GatewaySettings } from '../../settings/payment-settings';

/** A row in the list of ways to pay. */
export interface PaymentMethodRow {
  /** Unlike that of any other row. */
  choice: string;
  /** A key in `SHARED`; without one the row bears its provider's title. */
  label?: string;
  picture: string;
}

/** What a provider is to take. */
export interface Bill<Settings = GatewaySettings> {
  /** In the currency's main unit. */
  amount: number;
  /** The document that is paid for. */
  id: string;
  /** What the payment is called at the provider, where the store chooses that. */
  name: string;
  userId: string;
  /** Each provider's first call hands it to the store. */
  purpose?: PaymentPurpose;
  /** Of the row that the customer has tapped. */
  choice: string;
  settings: Settings;
  /** What the provider's form has given. */
  token?: string;
  /** For a page that may take money without the app hearing of it: keeps what `find` needs to ask later. */
  keep?: (details: object) => Promise<void>;
}

/** What a provider's form is for, its input `form`. */
export interface GatewayForm<Settings = GatewaySettings> {
  amount: number;
  purpose: PaymentPurpose;
  settings: Settings;
  /** Writes the order, where that isn't done yet. Answers whether it stands. */
  prepare: () => Promise<boolean>;
  /** Ends the payment with what the form has got, and tells the customer. */
  pay: (token: string) => Promise<void>;
}

/**
 * A payment provider: all that the app knows of it. `Gateways` lists them for every screen that takes money. The store
 * asks the provider itself whether it was paid, so its server has a file for it too.
 */
export interface Gateway<Settings extends GatewaySettings = GatewaySettings> {
  /** As stored records name it. */
  readonly name: string;
  readonly title: string;
  readonly rows: PaymentMethodRow[];
  /** It takes no money for bookings, subscriptions and wallets. */
  readonly isForOrdersOnly?: boolean;
  /** A payment that has failed may have taken money all the same. */
  readonly mayHaveTaken?: boolean;
  /** The order names the payment before the store has recorded it, so that the staff can find it. */
  readonly isNotedInOrder?: boolean;
  /** What the administrator sets in the app beside the switch: fields of its settings, with their labels' keys. */
  readonly fields: { name: string; label: KeyOf<'ADMIN_PAYMENT_SETTINGS'>; isSecret?: boolean }[];
  /** What the customer fills in before anything is taken: a screen with the input `form`. */
  readonly form?: { page: () => Promise<{ default: Type<unknown> }>; cssClass?: string };

  isOffered(settings: Settings): boolean;

  /**
   * Answers the provider's record of the payment, or nothing when the customer hasn't paid. The waiting indicator stands
   * before and after; a provider's page takes it away for its own time.
   */
  pay(bill: Bill<Settings>): Promise<object | undefined>;

  /**
   * What has become of a payment that was kept: its record once it is paid, "open" while it still can be. Without this the
   * store asks the provider whether what was kept is paid.
   */
  find?(kept: object): Promise<object | 'open' | undefined>;
}

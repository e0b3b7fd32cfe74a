import type { ShopClock } from '../../../common/clock.ts';

/** A picture, link or text that the store can switch on. */
interface Switched {
  active?: boolean;
  name?: string;
}

export interface StoreAddress {
  address?: string;
  city?: string;
  state?: string;
  stateCode?: string;
  /** Null when the store left it open. */
  lat?: number | null;
  lng?: number | null;
}

/** The store itself, `settings/store`. The first group is edited in the app, the second is kept by the store's owner. */
export interface StoreSettings {
  storeName?: string;
  /** Country code and number. */
  storePhone?: string;
  allowComment?: boolean;
  commentMsg?: string;
  storeAddress?: StoreAddress;
  facebookUrl?: string;
  twitterUrl?: string;
  instagramUrl?: string;
  youtubeUrl?: string;
  shopInactive?: boolean;
  inactiveMsg?: string;
  offerMsg?: string;
  externalContact?: { name: string; link: string };

  /** What the sign-in form asks for; the defaults are name, e-mail and birthday. */
  loginPopup?: {
    name?: boolean;
    email?: boolean;
    dob?: boolean;
    gst?: boolean;
    custom?: Switched;
  };
  /** The store writes it. */
  clock?: ShopClock;
  /** Without country code. */
  whatsappNumber?: string;
  notificationMessage?: string;
  /** Minutes and seconds after ordering within which the customer may cancel, as in "30:0". */
  cancelTimeForUser?: string;
  /** On unless it is false: a cash order may still be paid online. */
  doPaymentInCod?: boolean;
  /** On unless it is false: the agent enters the order's code to finish a delivery. */
  verifyDeliveryOtp?: boolean;
  allowImageUpload?: { isActive?: boolean; name?: string };
  custom?: Switched;
}

/** `settings/invoice`: picture addresses or data URLs, empty when removed. */
export interface InvoiceSettings {
  signature?: string;
  shopLogo?: string;
}

/** `settings/app`: where the phones' stores list this app. */
export interface AppLinks {
  appStoreUrl?: string;
  playstoreUrl?: string;
  /** Apps below this version ask to be updated; set outside the app. */
  requiredVersion?: string;
}

export interface StateCode {
  state: string;
  code: string;
}

/** `settings/policies`, each an HTML text. */
export interface StorePolicies {
  terms?: string;
  privacy?: string;
  cancel?: string;
  refund?: string;
  shipping?: string;
}

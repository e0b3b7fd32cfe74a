import type { StoreRecord } from '../../../common/records.ts';

/** The store itself, `settings/store`. The first group is edited in the app, the second is kept by the store's owner. */
export interface StoreSettings extends StoreRecord {
  allowComment?: boolean;
  commentMsg?: string;
  facebookUrl?: string;
  twitterUrl?: string;
  instagramUrl?: string;
  youtubeUrl?: string;
  offerMsg?: string;
  externalContact?: { name: string; link: string };

  /** Without country code. */
  whatsappNumber?: string;
  notificationMessage?: string;
  /** On unless it is false: a cash order may still be paid online. */
  doPaymentInCod?: boolean;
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

import type { InvoiceSettings } from '../../common/records.ts';
import type { Bill } from './bill.ts';
import { readableDay } from '../days.ts';
import type { Host } from '../host.ts';
import {
  type Address,
  type Order,
  orderName,
  type PaymentSettings,
  readFields,
  type StoreSettings,
} from '../records.ts';

/** How the store presents itself on its papers. */
export interface Letterhead {
  bill: Pick<Bill, 'from' | 'logo' | 'signature'>;
  store: Partial<StoreSettings>;
  /** As the shop's own language writes them. */
  money: (amount: number) => string;
  number: (value: number) => string;
  day: (date: Date) => string;
  /** An order as the app names it, such as "ORD1001". */
  orderName: (order: Pick<Order, 'orderId'>) => string;
  /** Whether the store takes tax by now. */
  isTaxed: boolean;
  /** What the store's tax is called, such as "VAT". */
  taxType: string;
  /** A person's or the store's number with the tax office. */
  taxNumber: (no?: string) => string;
}

interface Environment {
  currencyCode: string;
  taxType: string;
  orderIdPrefix: string;
  /** In which new phones start. */
  DEFAULT_APP_LANG: string;
}

/** With the app's digits. India groups them in its own way, in English too. */
function languageOf({ currencyCode = 'INR', DEFAULT_APP_LANG: code = '' }: Partial<Environment>) {
  const known = /^[a-z]{2,3}$/.test(code) ? code : 'en';
  return `${known}${currencyCode === 'INR' ? '-IN' : ''}-u-nu-latn`;
}

export async function readLetterhead(host: Host): Promise<Letterhead> {
  const [store, payment, pictures, environment] = await Promise.all([
    readFields<StoreSettings>(host.db, 'settings/store'),
    readFields<PaymentSettings>(host.db, 'payment/info'),
    readFields<InvoiceSettings>(host.db, 'settings/invoice'),
    readFields<Environment>(host.db, 'settings/environment'),
  ]);
  const currency = environment.currencyCode ?? 'INR';
  const taxType = environment.taxType || 'GST';
  const taxNumber = (no?: string) => (no ? `${taxType} ${no}` : '');
  const language = languageOf(environment);
  const format = new Intl.NumberFormat(language, {
    style: 'currency',
    currency,
    currencyDisplay: 'narrowSymbol',
    minimumFractionDigits: 2,
    maximumFractionDigits: 2,
  });
  const plain = new Intl.NumberFormat(language);
  return {
    bill: {
      from: [
        store.storeName ?? '',
        ...addressLines(store.storeAddress),
        store.storePhone ?? '',
        taxNumber(payment.gstNo),
        payment.panNo ? `PAN ${payment.panNo}` : '',
      ],
      logo: pictures.shopLogo,
      signature: pictures.signature,
    },
    store,
    isTaxed: payment.isGstApplicable === true,
    taxType,
    taxNumber,
    money: (amount) => format.format(amount),
    number: (value) => plain.format(value),
    orderName: (order) => orderName(environment, order),
    day: (date) => readableDay(date, host.zone),
  };
}

/** In one line, each part in its own direction: "500 g" behind an Arabic name would otherwise be torn apart. */
export const joinParts = (parts: (string | undefined)[]): string =>
  parts
    .filter(Boolean)
    .map((part) => `\u2068${part}\u2069`)
    .join(', ');

export const addressLines = ({ address, city, state, pincode }: Address = {}) => [
  address ?? '',
  joinParts([city, state, pincode]),
];

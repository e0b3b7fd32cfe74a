import type { Bill } from './bill.ts';
import { readableDay } from '../days.ts';
import type { Host } from '../host.ts';
import { type Address, type PaymentSettings, read, type StoreSettings } from '../records.ts';

/** How the store presents itself on its papers. */
export interface Letterhead {
  bill: Pick<Bill, 'from' | 'logo' | 'signature'>;
  store: Partial<StoreSettings>;
  money: (amount: number) => string;
  day: (date: Date) => string;
  /** Whether the store takes tax by now. */
  isTaxed: boolean;
  /** What the store's tax is called, such as "VAT". */
  taxType: string;
  /** A person's or the store's number with the tax office. */
  taxNumber: (no?: string) => string;
}

export async function letterhead(host: Host): Promise<Letterhead> {
  const [store, payment, pictures, environment] = await Promise.all([
    read<StoreSettings>(host.db, 'settings/store'),
    read<PaymentSettings>(host.db, 'payment/info'),
    read<{ shopLogo: string; signature: string }>(host.db, 'settings/invoice'),
    read<{ currencyCode: string; taxType: string }>(host.db, 'settings/environment'),
  ]);
  const currency = environment.currencyCode ?? 'INR';
  const taxType = environment.taxType || 'GST';
  const taxNumber = (no?: string) => (no ? `${taxType} ${no}` : '');
  const format = new Intl.NumberFormat('en-IN', {
    style: 'currency',
    currency,
    currencyDisplay: 'narrowSymbol',
  });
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
    day: (date) => readableDay(date, host.zone),
  };
}

/** In one line, each part in its own direction: "500 g" behind an Arabic name would otherwise be torn apart. */
export const inOneLine = (parts: (string | undefined)[]): string =>
  parts
    .filter(Boolean)
    .map((part) => `\u2068${part}\u2069`)
    .join(', ');

export const addressLines = ({ address, city, state, pincode }: Address = {}) => [
  address ?? '',
  inOneLine([city, state, pincode]),
];

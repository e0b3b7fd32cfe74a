// The store's documents as its own rules read and write them.
import type { ExtraCharge } from '../common/money.ts';
import type {
  AddressRecord,
  LineRecord,
  OrderRecord,
  ProductRecord,
  UserRecord,
} from '../common/records.ts';
import { settingsAt } from '../common/settings.ts';
import type { Db, Fields } from './db.ts';

const SETTINGS = /^(settings|payment|features)\//;

/** The fields of a document that may be missing, such as settings that nobody has saved yet. */
export async function read<T>(db: Pick<Db, 'get'>, path: string): Promise<Partial<T>> {
  const fields = (await db.get<T>(path))?.data;
  return (SETTINGS.test(path) ? settingsAt<T>(path, fields as object | undefined) : fields) ?? {};
}

/** What all prices are in, and what every payment is taken in. */
export const storeCurrency = async (db: Pick<Db, 'get'>): Promise<string> =>
  (await read<{ currencyCode: string }>(db, 'settings/environment')).currencyCode ?? 'INR';

/** An order as the app names it, such as "ORD1001". */
export const orderName = (
  { orderIdPrefix }: { orderIdPrefix?: string },
  { orderId }: Partial<Pick<Order, 'orderId'>>,
): string => `${orderIdPrefix ?? 'ORD'}${orderId ?? ''}`;

export type User = UserRecord<Date>;
export type Product = ProductRecord;
export type Address = AddressRecord;

export interface Line extends LineRecord {
  img?: Product['coverPic'];
  /** What was chosen of a subscription. */
  subData?: Fields;
}

export interface Payment {
  completed: boolean;
  mode: string | null;
  details: (Fields & { amount?: number }) | null;
  /** The staff have seen the money of a transfer. */
  received?: boolean;
  /** What has gone back to the wallet. */
  returned?: number;
  status?: string;
}

export interface Order extends OrderRecord<Date, Line> {
  payment?: Payment;
  partialPayment?: { status?: boolean; cod?: number; online?: Fields & { amount?: number } };
  invoice?: Fields & { status?: string };
  creditNote?: Fields;
  vendors?: { id: string; status: string; vendor: Fields; invoice?: Fields }[];
  resale?: Fields;
  /** The name of the one where its customer shops, and its vendor. */
  region?: string;
  vendorId?: string;
  discount?: number;
  /** Why it was called off, and who has done that, as in "Anita (Store)". */
  cancelData?: { reason: string; by: string };
  metaData?: OrderRecord<Date, Line>['metaData'] & {
    device?: string;
    orderBy?: { id: string; name: string; role?: string };
  };
  estimatedDeliveryTime?: string;
  instantDelivery?: object;
  customField?: { name: string; value: string };
  uploadedDoc?: { name: string; uploads: { url: string }[] };
}

export interface StoreSettings {
  storeName: string;
  storePhone: string;
  storeAddress: Address;
  shopInactive: boolean;
  inactiveMsg: string;
  extraCharge: ExtraCharge;
  /** A question at checkout, and a document that is asked for there. */
  custom: { active?: boolean; name?: string };
  allowImageUpload: { isActive?: boolean; name?: string };
  loginPopup: { custom?: { name?: string } };
  freeProducts: { orderAmount: number; freeProduct: Partial<Line> }[];
}

export interface PaymentSettings {
  autoConfirmOrder: boolean;
  /** What an order must come to at least, and may at most; 0 without a limit. */
  minOrderAmount: number;
  maxOrderAmount: number;
  isGstApplicable: boolean;
  gstNo: string;
  panNo: string;
  isPackagingCharges: boolean;
  packaging: { label?: string; price?: number };
  isCod: boolean;
  /** The part of an order that is paid in cash when the customer splits the payment, in per cent. */
  codPercentage: number;
  upiManual: { active?: boolean };
  custom: { active?: boolean };
  generateInvoice: boolean;
  extraCharge: ExtraCharge;
}

// The fields of the store's documents that its own rules read and write; phones keep more in them.
import type { ExtraCharge, LineTax, MemberBenefits, PricedLine } from '../common/money.ts';
import type { CatalogPrices, Deal, PriceRow } from '../common/line-price.ts';
import type { Purse } from '../common/payment.ts';
import { settingsFrom } from '../common/settings.ts';
import type { Db, Fields } from './db.ts';

const SETTINGS = /^(settings|payment|features)\//;

/** The fields of a document that may be missing, such as settings that nobody has saved yet. */
export async function read<T>(db: Pick<Db, 'get'>, path: string): Promise<Partial<T>> {
  const fields = (await db.get<T>(path))?.data ?? {};
  return SETTINGS.test(path) ? settingsFrom(fields) : fields;
}

/** What all prices are in, and what every payment is taken in. */
export const storeCurrency = async (db: Pick<Db, 'get'>): Promise<string> =>
  (await read<{ currencyCode: string }>(db, 'settings/environment')).currencyCode ?? 'INR';

export interface User {
  name?: string;
  phoneNo?: string;
  role?: string;
  subRole?: string;
  active?: boolean;
  loginMode?: string;
  wallet?: Purse;
  membership?: Membership;
  deviceTokens?: string[];
  defaultDeliveryAgentId?: string;
  /** The answer to the store's own question at sign-up. */
  customInput?: string;
  referralLink?: string;
  referrer?: { userId?: string };
  /** Where a delivery agent is. */
  latitude?: number;
  longitude?: number;
}

export interface Plan {
  months: number;
  price: number;
  discountedPrice?: number;
}

export interface Membership {
  isMember: boolean;
  planConfig: MemberBenefits;
  plan?: Plan;
  startsAt?: Date;
  endsAt?: Date;
}

export interface MembershipProgramme extends MemberBenefits {
  name: string;
  plans: Plan[];
}

export interface Picture {
  url: string;
  mob?: string;
  thumb?: string;
}

export interface Product extends CatalogPrices {
  prodName: string;
  status?: boolean;
  priceList?: (PriceRow & { totalQuantity?: string; shippingWeight?: number })[];
  /** The stock; "0" means none, empty text that it isn't kept. */
  productQty?: string;
  stopWhenNoQty?: boolean;
  vendorId?: string;
  /** Its vendor doesn't sell at the moment. */
  inactiveByVendor?: boolean;
  templateId?: string;
  deal?: Deal;
  retailDiscount?: number;
  retailDiscountType?: string;
  extraCharges?: { active?: boolean; charge?: number; chargeAllQty?: boolean };
  gst?: number;
  gstExclusive?: boolean;
  shippingWeight?: number;
  isCod?: boolean;
  coverPic?: Picture & { imageId?: string };
}

export interface AddOns {
  totalPrice?: number;
  /** The sets that were chosen, by their position. */
  options?: Record<string, { options: { name: string; price: number }[]; quantity: number }[]>;
}

export interface Line extends PricedLine {
  id?: string;
  productId: string;
  parentProductId?: string;
  name?: string;
  color?: { name?: string };
  description?: string;
  pack?: { weight: string; variantType?: string };
  isCod?: boolean;
  vendorId?: string;
  vendorStatus?: { id: string; status: string; unavailableQty: number };
  /** The customer's, of what was delivered. */
  rating?: number;
  addOns?: AddOns;
  gstObj?: LineTax;
  couponDiscount?: number;
  membershipDiscount?: number;
  hsn?: string;
  membershipSettings?: MemberBenefits & { plan?: Plan };
  subData?: Fields;
  commentImgs?: Picture[];
}

export interface Address {
  name?: string;
  address?: string;
  city?: string;
  state?: string;
  stateCode?: string;
  pincode?: string;
  phoneNo?: string;
  lat?: number;
  lng?: number;
}

export interface Payment {
  completed: boolean;
  mode: string | null;
  details: Fields | null;
  status?: string;
}

export interface Order {
  orderId: number | null;
  userId: string;
  userName?: string;
  msgId?: string;
  createdAt: Date;
  status: string;
  orderType?: string;
  autoConfirmOrder?: boolean;
  metaData?: { source?: string; inventoryManaged?: boolean };
  products: Line[];
  /** Units that the store can't supply, by the line's position. */
  unavailable?: Record<string, number>;
  address?: Address;
  billingAddress?: Address;
  customerGstNo?: string;
  totalMrp?: number;
  discountOnMrp?: number;
  couponId?: string;
  couponName?: string;
  couponDiscount?: number;
  membershipDiscount?: number;
  additionalDiscount?: number;
  extraChargeOnOrder?: { name?: string; charge?: number };
  extraChargeOnPayment?: { name?: string; charge?: number };
  delivery?: number;
  deliveryOption?: string;
  storePickupObj?: { charges?: number; storeAddress?: Address };
  deliveryGstObj?: { value?: number; total?: number; extraChargeGst?: number };
  defaultGst?: number;
  totalAmountToPaid: number;
  walletAmount?: number;
  cashbackAmount?: number;
  walletDeducted?: boolean;
  partialPayment?: { status?: boolean; cod?: number; online?: Fields & { amount?: number } };
  unavailablePrice?: number;
  scheduledDate?: Date | '';
  scheduledTime?: { start: string; end: string } | '';
  deliveryAgentId?: string;
  deliveryStatus?: string;
  deliveryVerification?: { otp?: number };
  deliveryLatLng?: { lat: number; lng: number };
  timeline?: Record<string, { time: Date }>;
  payment?: Payment;
  invoice?: Fields & { status?: string };
  creditNote?: Fields;
  vendors?: { id: string; status: string; vendor: Fields; invoice?: Fields }[];
  vendorIds?: string[];
  resale?: Fields;
}

export interface StoreSettings {
  storeName: string;
  storePhone: string;
  storeAddress: Address;
  shopInactive: boolean;
  inactiveMsg: string;
  extraCharge: ExtraCharge;
  loginPopup: { custom?: { name?: string } };
  freeProducts: { id: string; orderAmount: number; freeProduct: Line }[];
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

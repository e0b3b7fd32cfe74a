import type { Order } from '../records.ts';

/**
 * Where the value of each field comes from when an order is placed:
 * - "phone": the server reads what the phone sends, though it may change it. It ignores all other fields that a phone sends.
 * - "customer": like "phone", but a quotation request keeps what its customer has chosen when the staff answer it.
 * - "server": the server determines it for each version of the order.
 * - "kept": like "server", but a new version of the order keeps the value of the earlier one.
 */
const ORIGINS = {
  additionalDiscount: 'phone',
  address: 'phone',
  answeredAt: 'server',
  autoConfirmOrder: 'phone',
  billingAddress: 'phone',
  cancelData: 'server',
  cashbackAmount: 'phone',
  codAvailable: 'server',
  couponDiscount: 'server',
  couponId: 'phone',
  couponName: 'server',
  createdAt: 'kept',
  creditNote: 'server',
  customerGstNo: 'phone',
  customField: 'customer',
  defaultGst: 'server',
  delivery: 'phone',
  deliveryAgentId: 'kept',
  deliveryGstObj: 'server',
  deliveryLatLng: 'server',
  deliveryOption: 'customer',
  deliveryStatus: 'kept',
  deliveryVerification: 'kept',
  discount: 'server',
  discountOnMrp: 'server',
  estimatedDeliveryTime: 'customer',
  extraChargeOnOrder: 'server',
  extraChargeOnPayment: 'phone',
  heldBack: 'server',
  instantDelivery: 'customer',
  invoice: 'kept',
  lateTransfer: 'server',
  keptAmount: 'server',
  membershipDiscount: 'server',
  metaData: 'phone',
  missingWhenPaid: 'server',
  msgId: 'kept',
  orderId: 'kept',
  orderType: 'phone',
  partialPayment: 'server',
  payment: 'server',
  products: 'phone',
  region: 'customer',
  resale: 'server',
  scheduledDate: 'customer',
  scheduledTime: 'customer',
  status: 'server',
  stillInTotal: 'server',
  storePickupObj: 'phone',
  timeline: 'kept',
  totalAmountToPaid: 'phone',
  totalMrp: 'server',
  unavailable: 'server',
  unavailablePrice: 'server',
  uploadedDoc: 'customer',
  userId: 'phone',
  userName: 'server',
  // The vendor of the region, not of the products.
  vendorId: 'customer',
  vendorIds: 'server',
  vendors: 'server',
  walletAmount: 'phone',
  walletDeducted: 'server',
} as const satisfies Record<keyof Order, 'customer' | 'kept' | 'phone' | 'server'>;

type FieldsFrom<Origin> = {
  [Field in keyof Order]-?: (typeof ORIGINS)[Field] extends Origin ? Field : never;
}[keyof Order];

/** The fields that the server reads from the order that a phone sends. */
export type SubmittedField = FieldsFrom<'customer' | 'phone'>;

const findFieldsFrom = <Origin extends 'customer' | 'kept'>(origin: Origin) =>
  Object.entries(ORIGINS).flatMap(([field, other]) =>
    other === origin ? [field as FieldsFrom<Origin>] : [],
  );

/** The fields that an order keeps when a new version replaces it. */
export const fieldsKeptWhenReplaced = findFieldsFrom('kept');

/** The fields that a quotation request also keeps when the staff answer it. */
export const fieldsKeptWhenAnswered = findFieldsFrom('customer');

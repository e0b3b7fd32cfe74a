// What a phone says of a new order. Only choices count: what it costs, and what its goods are called, the store knows.
import type { AddOns } from '../../common/add-ons.ts';
import { maxPicturesPerOrder } from '../../common/line-pictures.ts';
import { latinDigits } from '../../common/digits.ts';
import { isStorePickup } from '../../common/supplied-lines.ts';
import {
  LONGEST_REQUEST,
  expectAmount,
  expectList,
  expectReadable,
  expectRecord,
  expectText,
  invalidArgument,
  isId,
  isRecord,
  reviveTimestamps,
} from '../calls/arguments.ts';
import type { Fields } from '../db.ts';
import type { Host } from '../host.ts';
import type { Address, Line, Order } from '../records.ts';
import type { OrderChoices } from './priced-order.ts';
import type { LineChoice } from './catalogue-line.ts';
import { parseSchedule } from './payment-record.ts';

/** All that a phone says of a new order. The store passes over what else comes with it, also in the lines. */
export type SentOrder = Partial<
  Pick<
    Order,
    | 'address'
    | 'autoConfirmOrder'
    | 'billingAddress'
    | 'couponId'
    | 'customField'
    | 'customerGstNo'
    | 'deliveryOption'
    | 'estimatedDeliveryTime'
    | 'instantDelivery'
    | 'metaData'
    | 'orderType'
    | 'products'
    | 'region'
    | 'scheduledDate'
    | 'scheduledTime'
    | 'storePickupObj'
    | 'uploadedDoc'
    // What its customer has read that it costs.
    | 'totalAmountToPaid'
    // Only the staff's word counts.
    | 'additionalDiscount'
    | 'delivery'
    | 'userId'
    // Of one that is to be paid in cash.
    | 'cashbackAmount'
    | 'extraChargeOnPayment'
    | 'walletAmount'
  >
>;

/** Gifts are the store's. */
export function parseLines(sent: unknown, isByStaff = false): LineChoice[] {
  const chosen = expectList(sent, 'The list of products').map((item) =>
    expectRecord<Line>(item, 'A product'),
  );
  const choices = chosen
    .filter(({ orderType }) => orderType !== 'free')
    .map((line) => ({
      ...lineChoice(line),
      ...(isByStaff && { price: expectAmount(line.price ?? 0, 'The price') }),
    }));
  // Long comments on many lines would fill a record, and the staff's phones read twenty at once.
  return expectReadable(choices, 'The order');
}

function lineChoice(line: Partial<Line>): LineChoice {
  const { addOns, id, name = '', pack, quantity = 1, subData } = line;
  const { productId = '', parentProductId, orderType, membershipSettings, commentMsg } = line;
  if (addOns && !areAddOnSets(addOns)) throw invalidArgument('The add-ons');
  return {
    id: isId(id) ? id : undefined,
    productId,
    parentProductId,
    name: expectText(name, 'The name', 5000),
    quantity,
    pack: pack && { weight: pack.weight },
    orderType,
    addOns: addOns && { options: addOns.options },
    membershipSettings: { plan: membershipSettings?.plan },
    subData,
    commentMsg,
  };
}

export const areAddOnSets = ({ options }: Partial<AddOns>): boolean =>
  expectList(Object.values(options ?? {}), 'The add-ons').every(
    (set) =>
      Array.isArray(set) &&
      set.every((choice) => Array.isArray(choice?.options) && choice.options.every(isRecord)),
  );

/** Phones have saved some with a pincode in the digits of another script. */
const plainAddress = (address?: Address): Address | undefined =>
  address?.pincode ? { ...address, pincode: latinDigits(String(address.pincode)) } : address;

/** What it depends on what an order costs. Guests look at prices too: they have no uid. */
export const parseChoices = (sent: SentOrder, uid = '', isByStaff = false): OrderChoices => ({
  uid,
  lines: parseLines(sent.products, isByStaff),
  address: plainAddress(sent.address),
  couponId: isId(sent.couponId) ? sent.couponId : undefined,
  deliveryOption: sent.deliveryOption,
  isPickup: isStorePickup(sent),
});

/** Where an order goes, when, and what else its customer has said about it. */
export function parseDetails(sent: SentOrder, zone: string, question = ''): Fields {
  const address = plainAddress(sent.address);
  const { billingAddress = address, customerGstNo = '', customField } = sent;
  const { deliveryOption, estimatedDeliveryTime, instantDelivery } = sent;
  const { lat, lng } = address ?? {};
  const wished = reviveTimestamps({
    address,
    billingAddress,
    // By it, nearby agents are found.
    ...(lat && lng && { deliveryLatLng: { lat, lng } }),
    customerGstNo,
    ...(deliveryOption && { deliveryOption }),
    ...(estimatedDeliveryTime && { estimatedDeliveryTime }),
    ...(instantDelivery && { instantDelivery }),
    // The answer to the store's own question.
    ...(customField?.value && { customField: { name: question, value: customField.value } }),
  }) as Fields;
  return { ...expectReadable(wished, 'The order', LONGEST_REQUEST), ...parseSchedule(sent, zone) };
}

/** Pictures are stored by the client, and only named here. */
export function parsePictures({ files }: Pick<Host, 'files'>, sent: unknown): { url: string }[] {
  return expectList((isRecord(sent) && sent['uploads']) || [], 'The pictures')
    .map((one: unknown) => ({ url: isRecord(one) ? String(one['url']) : '' }))
    .filter(({ url }) => files.isOwn(url))
    .slice(0, maxPicturesPerOrder);
}

// Parses what a phone sends about a new order. Only the customer's choices are used: prices and names come from the store's
// records.
import type { AddOns } from '../../common/add-ons.ts';
import { maxPicturesPerOrder } from '../../common/line-pictures.ts';
import type { OrderStepContext } from '../../common/order-steps.ts';
import { isGift, isStorePickup } from '../../common/available-lines.ts';
import {
  LONGEST_REQUEST,
  expectAmount,
  expectLengthWithinLimit,
  expectList,
  expectRecord,
  expectText,
  invalidArgument,
  isId,
  isRecord,
  reviveTimestamps,
} from '../calls/arguments.ts';
import type { Fields } from '../db.ts';
import type { Host } from '../host.ts';
import type { Line, Order } from '../records.ts';
import type { SubmittedField } from './order-fields.ts';
import type { OrderChoices } from './priced-order.ts';
import type { LineChoice } from './catalogue-line.ts';
import type { RegionChoice } from './region.ts';
import { parseDeliveryTime } from './payment-record.ts';

/** A new order as a phone sends it. */
export type SubmittedOrder = Partial<Pick<Order, SubmittedField>> &
  RegionChoice &
  // Only used if the staff change the price in a quotation.
  Pick<OrderStepContext, 'seenPrice'>;

/** Leaves out free gifts, which the server adds itself. */
export function parseLines(input: unknown, isByStaff = false): LineChoice[] {
  const submittedLines = expectList(input, 'The list of products').map((item) =>
    expectRecord<Line>(item, 'A product'),
  );
  const choices = submittedLines
    .filter((line) => !isGift(line))
    .map((line) => ({
      ...lineChoice(line),
      ...(isByStaff && { price: expectAmount(line.price ?? 0, 'The price') }),
    }));
  // Limits the length of all lines together: long comments would fill the record, and the staff's phones load twenty orders at
  // once.
  return expectLengthWithinLimit(choices, 'The order');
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

/** Parses the choices that the price depends on. `uid` is empty for guests, who can see prices too. */
export const parseOrderChoices = (
  submittedOrder: SubmittedOrder,
  uid = '',
  isByStaff = false,
): OrderChoices => ({
  uid,
  lines: parseLines(submittedOrder.products, isByStaff),
  // Ignore a guest's address: guests can't order, and the maps service costs money for each route.
  address: uid ? submittedOrder.address : undefined,
  couponId: isId(submittedOrder.couponId) ? submittedOrder.couponId : undefined,
  deliveryOption: submittedOrder.deliveryOption,
  isPickup: isStorePickup(submittedOrder),
});

/** Parses the region that the customer has chosen. */
export const parseRegion = ({ region, regionId }: RegionChoice): RegionChoice => ({
  region: expectText(region ?? '', 'The region'),
  regionId: isId(regionId) ? regionId : undefined,
});

/** Parses the address, the delivery time and the customer's other entries. `question` is the store's own question at checkout. */
export function parseOrderDetails(
  submittedOrder: SubmittedOrder,
  zone: string,
  question = '',
): Fields {
  const { address, billingAddress = address, customerGstNo = '', customField } = submittedOrder;
  const { deliveryOption, estimatedDeliveryTime, instantDelivery } = submittedOrder;
  const { lat, lng } = address ?? {};
  const details = reviveTimestamps({
    address,
    billingAddress,
    // Used to find nearby agents.
    ...(lat && lng && { deliveryLatLng: { lat, lng } }),
    customerGstNo,
    ...(deliveryOption && { deliveryOption }),
    ...(estimatedDeliveryTime && {
      estimatedDeliveryTime: expectText(estimatedDeliveryTime, 'The delivery time'),
    }),
    ...(instantDelivery && { instantDelivery }),
    // The customer's answer to the store's own question.
    ...(customField?.value && { customField: { name: question, value: customField.value } }),
  }) as Fields;
  return {
    ...expectLengthWithinLimit(details, 'The order', LONGEST_REQUEST),
    ...parseDeliveryTime(submittedOrder, zone),
  };
}

/**
 * Returns the URLs of the order's pictures. Phones upload the files themselves, so URLs outside the store's file storage are
 * ignored.
 */
export function parsePictures({ files }: Pick<Host, 'files'>, input: unknown): { url: string }[] {
  return expectList((isRecord(input) && input['uploads']) || [], 'The pictures')
    .map((picture: unknown) => ({ url: isRecord(picture) ? String(picture['url']) : '' }))
    .filter(({ url }) => files.isOwnPicture(url))
    .slice(0, maxPicturesPerOrder);
}

import type { CustomDeliveryOption, DeliverySettings } from '../../../delivery/delivery-settings';
import { instantTime, withOption } from './delivery';

it.each([
  ['half an hour', 0.5, '0.5', '30 mins'],
  ['an hour', 1, '0.5', '60 mins'],
  ['longer', 1.5, '1', '1.5 hrs'],
  ['too slow for the way', 0.5, '1', ''],
  ['no idea of the way', 2, undefined, ''],
])('promises an instant delivery: %s', (_, promised, needed, text) => {
  expect(instantTime(promised, needed)).toBe(text);
});

it.each<[string, Partial<DeliverySettings>, Partial<DeliverySettings>]>([
  ['pickup only if it says so', {}, { isStorePickup: undefined, storePickupCharges: '20' }],
  ['pickup for nothing', { storePickupCharges: '0' }, { storePickupCharges: '0' }],
  ['its own notice', { minHrs: 0 }, { minHrs: 0 }],
])('lets a delivery option have %s', (_, option, expected) => {
  const store: DeliverySettings = { isStorePickup: true, storePickupCharges: '20', minHrs: 5 };
  expect(withOption(store, { id: 'Express', ...option } as CustomDeliveryOption)).toMatchObject(
    expected,
  );
});

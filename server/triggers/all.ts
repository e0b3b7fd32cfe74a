// All triggers: what the server does by itself after a write. Triggers of the same document run in this sequence.
import { bookingTriggers } from './bookings.ts';
import { catalogueTriggers } from './catalogue.ts';
import { chatTriggers } from './chat.ts';
import { clockTriggers } from './daily.ts';
import { homePageTriggers } from './home-page.ts';
import { importTriggers } from './imported-records.ts';
import { orderTriggers } from './orders.ts';
import { paymentTriggers } from './payments.ts';
import { pictureTriggers } from './pictures.ts';
import type { FileTrigger, Trigger } from './trigger.ts';
import { userTriggers } from './users.ts';
import { vendorTriggers } from './vendors.ts';

export const triggers: (Trigger | FileTrigger)[] = [
  ...orderTriggers,
  ...userTriggers,
  ...chatTriggers,
  ...catalogueTriggers,
  ...vendorTriggers,
  ...importTriggers,
  ...bookingTriggers,
  ...homePageTriggers,
  ...clockTriggers,
  ...paymentTriggers,
  ...pictureTriggers,
];

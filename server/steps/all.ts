// Everything that the store does by itself after a write; steps of one document run in this order.
import { bookingSteps } from './bookings.ts';
import { catalogueSteps } from './catalogue.ts';
import { chatSteps } from './chat.ts';
import { clockSteps } from './daily.ts';
import { homePageSteps } from './home-page.ts';
import { orderSteps } from './orders.ts';
import { paymentSteps } from './payments.ts';
import { pictureSteps } from './pictures.ts';
import type { FileStep, Step } from './step.ts';
import { userSteps } from './users.ts';
import { vendorSteps } from './vendors.ts';

export const steps: (Step | FileStep)[] = [
  ...orderSteps,
  ...userSteps,
  ...chatSteps,
  ...catalogueSteps,
  ...vendorSteps,
  ...bookingSteps,
  ...homePageSteps,
  ...clockSteps,
  ...paymentSteps,
  ...pictureSteps,
];

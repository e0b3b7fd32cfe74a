// All reactions: what the server does by itself after a write. Reactions to the same document run in this sequence.
import { bookingReactions } from './bookings.ts';
import { catalogueReactions } from './catalogue.ts';
import { chatReactions } from './chat.ts';
import { clockReactions } from './daily.ts';
import { homePageReactions } from './home-page.ts';
import { orderReactions } from './orders.ts';
import { paymentReactions } from './payments.ts';
import { pictureReactions } from './pictures.ts';
import type { FileReaction, Reaction } from './reaction.ts';
import { userReactions } from './users.ts';
import { vendorReactions } from './vendors.ts';

export const reactions: (Reaction | FileReaction)[] = [
  ...orderReactions,
  ...userReactions,
  ...chatReactions,
  ...catalogueReactions,
  ...vendorReactions,
  ...bookingReactions,
  ...homePageReactions,
  ...clockReactions,
  ...paymentReactions,
  ...pictureReactions,
];

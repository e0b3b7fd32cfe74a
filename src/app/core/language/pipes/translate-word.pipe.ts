import { Pipe, type PipeTransform, inject } from '@angular/core';
import { type Label, LabelService } from '../label.service';

/** The labels of the words in records. The keys are in lower case, because records spell the words differently. */
const wordLabels: Record<string, Label> = {
  pending: 'SHARED.pending',
  rejected: 'SHARED.rejected',
  confirmed: 'SHARED.confirmed',
  cancelled: 'SHARED.cancelled',
  dispatched: 'SHARED.dispatched',
  delivered: 'SHARED.delivered',
  returned: 'SHARED.returned',
  accepted: 'STORED_WORDS.accepted',
  claimed: 'STORED_WORDS.claimed',
  completed: 'STORED_WORDS.completed',
  failed: 'STORED_WORDS.failed',
  notset: 'STORED_WORDS.not_set',
  partiallycancelled: 'STORED_WORDS.partially_cancelled',
  picked: 'STORED_WORDS.picked',
  prepared: 'STORED_WORDS.prepared',
  // payment methods
  cash: 'STORED_WORDS.cash',
  paypal: 'SHARED.paypal',
  upimanual: 'SHARED.upi_manual',
  wallet: 'STORED_WORDS.wallet',
  // what the variants of a product differ in
  pieces: 'STORED_WORDS.pieces',
  size: 'STORED_WORDS.size',
  variant: 'NEW_PRODUCT.variant',
  weight: 'STORED_WORDS.weight',
  // roles
  admin: 'SIDEMENU.admin',
  deliveryagent: 'SIDEMENU.delivery_agent',
  manager: 'SIDEMENU.manager',
  store: 'STORED_WORDS.store',
  user: 'STORED_WORDS.user',
  vendor: 'SIDEMENU.vendor',
  // buttons below the store's chat messages
  'rate the order': 'CHAT_BOT.rate_the_order',
  'view the order': 'CHAT_BOT.view_the_order',
  'view product': 'CHAT_BOT.view_product',
};

/**
 * Shows a word that records use for a status, a payment method, a role or a kind, in the app's language. Words that only this
 * store uses stay as they are.
 */
@Pipe({ name: 'translateWord', pure: false })
export class TranslateWordPipe implements PipeTransform {
  private readonly labels = inject(LabelService);

  transform(word: string | null | undefined): string {
    if (!word) return '';
    const label = wordLabels[word.toLowerCase()];
    return label ? this.labels.text(label) : word.charAt(0).toUpperCase() + word.slice(1);
  }
}

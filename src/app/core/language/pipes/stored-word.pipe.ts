import { Pipe, type PipeTransform, inject } from '@angular/core';
import { type Label, LabelService } from '../label.service';

/** The labels of the words that records hold; in lower case, since the records don't agree on it. */
const labels: Record<string, Label> = {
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
  // ways to pay
  cash: 'STORED_WORDS.cash',
  paypal: 'SHARED.paypal',
  upimanual: 'SHARED.upi_manual',
  wallet: 'STORED_WORDS.wallet',
  // what the rows of a price list differ in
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
  // the buttons below the store's messages
  'rate the order': 'CHAT_BOT.rate_the_order',
  'view the order': 'CHAT_BOT.view_the_order',
  'view product': 'CHAT_BOT.view_product',
};

/**
 * What a record's word for a state, a way to pay, a role or a kind is called in the app's language. A store may have words
 * of its own, which stay as they are.
 */
@Pipe({ name: 'storedWord', pure: false })
export class StoredWordPipe implements PipeTransform {
  private readonly labels = inject(LabelService);

  transform(word: string | null | undefined): string {
    if (!word) return '';
    const label = labels[word.toLowerCase()];
    return label ? this.labels.text(label) : word[0].toUpperCase() + word.slice(1);
  }
}

import { Pipe, type PipeTransform, inject } from '@angular/core';
import { type SentenceKey, parseStoredSentence } from '../../../../../common/sentences.ts';
import { type Label, LabelService } from '../label.service';
import { translateDate } from '../translated-dates';

const sentenceLabels: Record<SentenceKey, Label> = {
  backInStock: 'CHAT_BOT.back_in_stock',
  bookingMoved: 'CHAT_BOT.booking_moved',
  bookingRejected: 'CHAT_BOT.booking_rejected',
  bookingWithoutTimeRejected: 'CHAT_BOT.booking_without_time_rejected',
  notAvailable: 'SHARED.not_available',
  notPaidInTime: 'SHARED.not_paid_in_time',
  paymentInWallet: 'PAYMENT_SERVICE.in_wallet_msg',
  priceWish: 'PRICE_REQUEST_SERVICE.interested_in_buying',
  noAgent: 'PICK_AND_DROP_HISTORY.no_agent',
  parcelCancelled: 'PICK_AND_DROP_HISTORY.cancelled_msg',
  transferMissing: 'TRANSFER.yours_is_missing_msg',
  walletTooLow: 'PICK_AND_DROP.recharge_wallet',
  serviceDone: 'SERVICES_FEATURE_SERVICE.service_complete_msg',
  serviceWish: 'SERVICES_FEATURE_SERVICE.service_submit_request_msg',
  subscriptionEnded: 'USER_SUBSCRIPTIONS.ended_msg',
  subscriptionRefunded: 'USER_SUBSCRIPTIONS.refunded_msg',
};

/**
 * Shows a text of a record. A sentence that the app or the server has written appears in the app's language; what people wrote
 * stays as it is.
 */
@Pipe({ name: 'translateSentence', pure: false })
export class TranslateSentencePipe implements PipeTransform {
  private readonly labels = inject(LabelService);

  transform(text = ''): string {
    const [sentenceKey, values] = parseStoredSentence(text) ?? [];
    if (!sentenceKey) return text;
    const time = values?.['time'];
    return this.labels.text(sentenceLabels[sentenceKey], {
      ...values,
      ...(time && { time: translateDate(time) }),
    });
  }
}

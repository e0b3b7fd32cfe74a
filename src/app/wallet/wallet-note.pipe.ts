import { Pipe, type PipeTransform, inject } from '@angular/core';
import { ConfigService } from '../core/config.service';
import { type Label, LabelService } from '../core/language/label.service';

/** The notes that the server writes on wallet transactions, and their labels. */
const notes: [note: RegExp, label: Label][] = [
  [/^Added by (?<name>.+)$/, 'WALLET_NOTES.added_by'],
  [/^Booking payment$/, 'WALLET_NOTES.booking'],
  [/^Cashback for order (?<order>\d+)$/, 'WALLET_NOTES.cashback'],
  [/^Charged by (?<name>.+)$/, 'WALLET_NOTES.charged_by'],
  [/^Invitation$/, 'WALLET_NOTES.invitation'],
  [/^Money added$/, 'WALLET_NOTES.money_added'],
  [/^Order (?<order>\d+) cancelled$/, 'CHAT_BOT.order_cancelled'],
  [/^Order payment$/, 'WALLET_NOTES.order'],
  [/^Parcel$/, 'WALLET_NOTES.parcel'],
  [/^Payment returned to wallet$/, 'WALLET_NOTES.returned'],
  [/^Refund of order (?<order>\d+)$/, 'WALLET_NOTES.refund'],
  [/^Subscription payment$/, 'WALLET_NOTES.subscription'],
  [/^Welcome$/, 'WALLET_NOTES.welcome'],
];

/** Translates the note of a wallet transaction. Notes typed by the staff stay as they are. */
@Pipe({ name: 'walletNote', pure: false })
export class WalletNotePipe implements PipeTransform {
  private readonly environment = inject(ConfigService).environment;
  private readonly labels = inject(LabelService);

  transform(text = ''): string {
    for (const [note, label] of notes) {
      const match = note.exec(text);
      if (!match) continue;
      const { order = '', ...names } = match.groups ?? {};
      return this.labels.text(label, { ...names, order: this.environment.orderIdPrefix + order });
    }
    return text;
  }
}

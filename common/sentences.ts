// Sentences that the server and the app write into records. They are stored in English, because phones of all languages read
// them, and each phone shows its own translation.

const sentences = {
  backInStock: '{{name}} is back in stock.',
  bookingMoved: 'Your booking for {{service}} has been moved to {{time}}.',
  bookingRejected: 'Your booking for {{service}} on {{time}} has been rejected.',
  bookingWithoutTimeRejected: 'Your booking for {{service}} has been rejected.',
  notAvailable: 'Not available',
  notPaidInTime: 'Not paid in time',
  paymentInWallet: "Your payment couldn't be used. The money is in your wallet now.",
  priceWish: 'I would like to buy "{{product}}", quantity {{quantity}}. Please send me your price.',
  noAgent: 'No delivery agent available',
  parcelCancelled:
    'Your parcel {{number}} was cancelled, because there is no delivery agent. The money is in your wallet now.',
  transferMissing:
    "Your transfer of {{amount}} hasn't arrived yet. If it still does, the store will use it or refund it to your wallet.",
  walletTooLow: 'Wallet balance too low',
  serviceDone: 'We have completed your request for {{service}}',
  serviceWish: 'I have sent a request for {{service}}',
  subscriptionEnded: '{{name}} is no longer sold, so your subscription has ended.',
  subscriptionRefunded:
    '{{name}} is no longer sold, so your subscription has ended. The money for the remaining deliveries is in your wallet now.',
};

export type SentenceKey = keyof typeof sentences;
type Values = Record<string, string | number | undefined>;

const placeholderPattern = /\{\{(\w+)\}\}/g;

export const fillSentence = (key: SentenceKey, values: Values = {}): string =>
  sentences[key].replace(placeholderPattern, (_, name: string) => String(values[name]));

const patterns = Object.entries(sentences).map(([key, text]): [SentenceKey, RegExp] => [
  key as SentenceKey,
  new RegExp(`^${text.replaceAll('.', '\\.').replace(placeholderPattern, '(?<$1>.+)')}$`, 's'),
]);

/**
 * Returns which sentence a text is, with the values that were filled in. Returns undefined for texts that people have written.
 */
export function parseStoredSentence(
  text: string,
): [SentenceKey, Record<string, string>] | undefined {
  for (const [key, pattern] of patterns) {
    const match = pattern.exec(text);
    if (match) return [key, { ...match.groups }];
  }
  return undefined;
}

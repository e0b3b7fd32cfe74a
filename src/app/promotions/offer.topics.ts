import type { StoredImage } from '../core/image-upload';
import type { Offer } from './offer';

declare global {
  interface BusTopics {
    'offer:getOffers': [];
    'offer:publishOffers': [offers: Offer[]];
    /** All its pictures in order; a new one's `url` is a data URL. The id of a new offer is empty. */
    'offer:saveOffer': [
      offer: Pick<Offer, 'name' | 'description' | 'sortedAt'>,
      images: StoredImage[],
      id: string,
      /** As it was opened; only what was changed since is written. */
      opened?: Offer,
    ];
    'offer:saveOfferSuccess': [];
    'offer:deleteOffer': [id: string];
    'offer:deleteOfferSucess': [];
  }
}

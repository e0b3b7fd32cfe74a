import type { PromoPopup } from './promo-popup';

declare global {
  interface BusTopics {
    'promo-popup:getPopupData': [];
    'promo-popup:publishPopupData': [popup: PromoPopup | null];
    'promo-popup:savePopup': [popup: Partial<PromoPopup>];
    'promo-popup:savePopupSuccess': [];
    'promo-popup:savePopupFailure': [];
  }
}

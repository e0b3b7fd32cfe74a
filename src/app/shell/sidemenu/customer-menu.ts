import {
  barcodeOutline,
  bagOutline,
  bicycleOutline,
  businessOutline,
  calendarOutline,
  callOutline,
  chatboxOutline,
  chatbubbleOutline,
  constructOutline,
  documentTextOutline,
  giftOutline,
  headsetOutline,
  heartOutline,
  helpCircleOutline,
  homeOutline,
  informationCircleOutline,
  languageOutline,
  locationOutline,
  personOutline,
  pricetagOutline,
  receiptOutline,
  repeatOutline,
  ribbonOutline,
  shareSocialOutline,
  timeOutline,
  walletOutline,
} from 'ionicons/icons';
import type { MenuContext, MenuGroup } from './menu-entry';

/** Returns the side menu of customers and guests. */
export function createCustomerMenu(context: MenuContext): MenuGroup[] {
  const { appointmentFeature, membership, referralFeature } = context.environment;
  const { externalContact, storePhone } = context.store;
  const isSignedIn = context.isSignedIn;
  const canInvite = isSignedIn && context.has.referral;
  return [
    [
      { label: 'SIDEMENU.home', icon: homeOutline, route: 'tabs/tabs/shop-categories' },
      {
        label: 'SIDEMENU.chat',
        icon: chatbubbleOutline,
        route: 'tabs/tabs/chat-bot',
        action: 'chat',
        isChat: true,
      },
      { label: 'SIDEMENU.categories', isCatalogue: true },
      { label: 'SIDEMENU.offers', icon: pricetagOutline, route: 'tabs/tabs/all-offers' },
      {
        label: 'SIDEMENU.services',
        icon: constructOutline,
        glyph: 'accept',
        route: 'user-services',
        isVisible: isSignedIn && context.has.services,
      },
      {
        label: 'SIDEMENU.barcode_scanner',
        icon: barcodeOutline,
        action: 'scan',
      },
    ],
    !isSignedIn
      ? []
      : [
          {
            label: 'SIDEMENU.my_orders',
            icon: receiptOutline,
            glyph: 'order',
            route: 'tabs/tabs/user-order-history',
          },
          {
            label: 'SIDEMENU.my_cart',
            icon: bagOutline,
            glyph: 'shopping-cart',
            route: 'user-cart',
          },
          {
            label: 'SIDEMENU.my_wishlist',
            icon: heartOutline,
            glyph: 'like',
            route: 'user-wishlist',
          },
          {
            label: 'SIDEMENU.my_wallet',
            icon: walletOutline,
            glyph: 'wallet',
            route: 'user-wallet',
            isVisible: context.has.wallet,
          },
          {
            label: 'SIDEMENU.my_subscriptions',
            icon: repeatOutline,
            glyph: 'order',
            route: 'user-subscriptions',
            isVisible: context.has.subscriptions,
          },
          {
            label: 'SIDEMENU.my_addresses',
            icon: locationOutline,
            glyph: 'address',
            route: 'user-addresses',
          },
          {
            label: 'SIDEMENU.my_membership',
            icon: ribbonOutline,
            glyph: 'null-4',
            route: 'membership',
            isVisible: membership,
          },
          {
            label: 'SIDEMENU.pick_and_drop',
            icon: bicycleOutline,
            glyph: 'delivery-truck',
            route: 'pick-and-drop',
            isVisible: context.has.parcels,
          },
          {
            label: 'SIDEMENU.my_bookings',
            icon: calendarOutline,
            glyph: 'business-and-finance',
            route: 'user-bookings',
          },
          {
            label: 'APPOINTMENT_BOOKINGS.header_text',
            icon: timeOutline,
            route: 'appointment-bookings',
            isVisible: appointmentFeature || context.has.appointments,
          },
          { label: 'SIDEMENU.profile', icon: personOutline, glyph: 'null-24', route: 'profile' },
        ],
    [
      { label: 'SIDEMENU.language_settings', icon: languageOutline, route: 'select-language' },
      {
        label: 'SIDEMENU.connect_us_on',
        name: externalContact?.name,
        icon: headsetOutline,
        glyph: 'male-telemarketer',
        action: 'contact',
        isVisible: Boolean(externalContact?.name && externalContact.link),
      },
      {
        label: 'SIDEMENU.call',
        name: context.storeName,
        icon: callOutline,
        glyph: 'telephone',
        action: 'call',
        isVisible: Boolean(storePhone),
      },
      { label: 'SIDEMENU.about_us', icon: informationCircleOutline, route: 'about-us' },
      { label: 'SIDEMENU.contact', icon: businessOutline, route: 'contact' },
      {
        label: 'SIDEMENU.faq',
        icon: helpCircleOutline,
        glyph: 'accept',
        route: 'faq',
        isVisible: context.has.questions,
      },
      {
        label: 'SIDEMENU.share',
        icon: shareSocialOutline,
        glyph: 'share',
        action: 'share',
        isVisible: context.has.appUrl && !canInvite,
      },
      {
        label: 'SIDEMENU.share_and_earn',
        icon: giftOutline,
        glyph: 'share',
        route: 'user-referral',
        isVisible: canInvite && referralFeature,
      },
      {
        label: 'SIDEMENU.feedback',
        icon: chatboxOutline,
        glyph: 'comment',
        route: 'user-feedback',
        isVisible: isSignedIn,
      },
      { label: 'SIDEMENU.terms_and_privacy', icon: documentTextOutline, route: 'select-policy' },
    ],
  ];
}

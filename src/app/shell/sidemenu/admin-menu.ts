import {
  barChartOutline,
  bookmarkOutline,
  calendarOutline,
  chatboxOutline,
  chatbubblesOutline,
  constructOutline,
  cubeOutline,
  documentTextOutline,
  funnelOutline,
  gridOutline,
  helpCircleOutline,
  languageOutline,
  peopleOutline,
  personOutline,
  pricetagOutline,
  receiptOutline,
  repeatOutline,
  ribbonOutline,
  settingsOutline,
  shareSocialOutline,
  storefrontOutline,
  cashOutline,
} from 'ionicons/icons';
import { type MenuContext, type MenuEntry, type MenuGroup, screenNameOf } from './menu-entry';

/** Needs no permission, because everybody may open the store's home page. */
const storefrontRoute = 'tabs/tabs/shop-categories';

/** Returns the side menu of administrators. Managers get only the screens that they may open. */
export function createAdminMenu(context: MenuContext): MenuGroup[] {
  const { membership, priceReqFeature, subscriptionFeature } = context.environment;
  const isAllowed = ({ route }: MenuEntry) =>
    !route || route === storefrontRoute || context.mayOpen(screenNameOf(route));
  const groups: MenuGroup[] = [
    [
      {
        label: 'SIDEMENU.messages',
        icon: chatbubblesOutline,
        glyph: 'null-29',
        route: 'tabs/tabs/admin-home',
        isChat: true,
      },
      {
        label: 'SIDEMENU.orders',
        icon: receiptOutline,
        glyph: 'shopping-bag',
        route: 'tabs/tabs/admin-orders',
      },
      {
        label: 'SIDEMENU.shop',
        icon: storefrontOutline,
        route: storefrontRoute,
      },
      {
        label: 'SIDEMENU.dashboard',
        icon: barChartOutline,
        glyph: 'bar-chart',
        route: 'dashboard',
      },
      {
        label: 'SIDEMENU.service_requests',
        icon: calendarOutline,
        glyph: 'business-and-finance',
        route: 'service-requests',
      },
      {
        label: 'SIDEMENU.settings',
        icon: settingsOutline,
        children: createSettingsEntries(context).filter(isAllowed),
      },
    ],
    [
      {
        label: 'SIDEMENU.categories',
        icon: gridOutline,
        glyph: 'squares',
        route: 'admin-categories',
      },
      { label: 'SIDEMENU.brands', icon: bookmarkOutline, glyph: 'squares', route: 'all-brands' },
      { label: 'SIDEMENU.products', icon: cubeOutline, glyph: 'null-33', route: 'admin-products' },
      {
        label: 'SIDEMENU.services',
        icon: constructOutline,
        glyph: 'null-4',
        route: 'all-services',
      },
    ],
    [
      { label: 'SIDEMENU.profile', icon: personOutline, glyph: 'null-32', route: 'profile' },
      {
        label: 'SIDEMENU.users',
        icon: peopleOutline,
        glyph: 'null-31',
        route: 'tabs/tabs/admin-allusers',
      },
      {
        label: 'SIDEMENU.offers',
        icon: pricetagOutline,
        glyph: 'discount-2',
        route: 'offer-settings',
      },
      {
        label: 'SIDEMENU.share',
        icon: shareSocialOutline,
        glyph: 'share-1',
        action: 'share',
        isVisible: context.has.appUrl,
      },
      {
        label: 'SIDEMENU.languages',
        icon: languageOutline,
        glyph: 'null-4',
        route: 'all-languages',
      },
      {
        label: 'SIDEMENU.subscriptions',
        icon: repeatOutline,
        glyph: 'null-4',
        route: 'product-subscriptions',
        isVisible: subscriptionFeature || context.has.subscriptions,
      },
      {
        label: 'SIDEMENU.price_requests',
        icon: cashOutline,
        glyph: 'discount',
        route: 'price-requests',
        isVisible: priceReqFeature,
      },
      { label: 'SIDEMENU.filters', icon: funnelOutline, route: 'all-filters' },
      {
        label: 'SIDEMENU.membership',
        icon: ribbonOutline,
        route: 'membership-settings',
        isVisible: membership,
      },
      { label: 'SIDEMENU.help', icon: helpCircleOutline, route: 'help' },
      { label: 'SIDEMENU.feedback', icon: chatboxOutline, route: 'all-feedbacks' },
      {
        label: 'SIDEMENU.terms_and_privacy',
        icon: documentTextOutline,
        route: 'admin-terms-settings',
      },
    ],
  ];
  return groups.map((group) => group.filter(isAllowed));
}

/** Returns the entries of the store's settings. Those of a feature are left out while the store doesn't have it. */
function createSettingsEntries(context: MenuContext): MenuEntry[] {
  const { appointmentFeature, multiRegion, multiVendor, referralFeature } = context.environment;
  return [
    { label: 'SIDEMENU.store_settings', route: 'admin-settings' },
    { label: 'SIDEMENU.payment_settings', route: 'admin-payment-settings' },
    { label: 'SIDEMENU.delivery_settings', route: 'delivery-settings' },
    { label: 'WALLET_SETTINGS.header_text', route: 'wallet-settings' },
    {
      label: 'REFERRAL_SETTINGS.header_text',
      route: 'referral-settings',
      isVisible: referralFeature,
    },
    { label: 'SIDEMENU.regions', route: 'all-regions', isVisible: multiRegion },
    { label: 'ALL_VENDORS.header_text', route: 'all-vendors', isVisible: multiVendor },
    { label: 'SIDEMENU.banners', route: 'admin-banners' },
    { label: 'PROMO_POPUP_SETTINGS.header_text', route: 'promo-popup-settings' },
    { label: 'SIDEMENU.promo_video', route: 'promo-video-settings' },
    { label: 'SIDEMENU.best_sellers', route: 'admin-best-sellers' },
    { label: 'SIDEMENU.coupons', route: 'coupon-codes' },
    { label: 'SIDEMENU.booking_orders', route: 'booking-orders' },
    {
      label: 'ADMIN_APPOINTMENTS.header_text',
      route: 'admin-appointments',
      isVisible: appointmentFeature || context.has.appointments,
    },
  ];
}

/** Set by `npm run cloud`. Undefined in a build for the local server. */
declare const CLOUD: Environment['firebase'] | undefined;

/**
 * The settings that are built into the app. The document `settings/environment` overrides them key by key, so read them from
 * `ConfigService.environment`.
 */
export interface Environment {
  production: boolean;
  firebase: {
    apiKey: string;
    authDomain: string;
    projectId: string;
    /** A plain http address selects the local server. It contains the second of the server's ports. */
    databaseURL: string;
    storageBucket: string;
    messagingSenderId: string;
    appId: string;
    measurementId: string;
    /** The cloud region in which the server's functions run. */
    region: string;
    /**
     * The reCAPTCHA key by which a browser proves that it runs this app. Only for stores whose server refuses all other clients.
     */
    appCheckKey?: string;
  };

  /** Empty if the store doesn't use this search engine. */
  ALGOLIA_APP_ID: string;
  ALGOLIA_APP_KEY: string;
  /** The address of a search server that is used instead of the hosted one. */
  searchHost?: string;
  useTypesense?: boolean;
  typesense?: { host: string; port: string | number; protocol: string; searchOnlyKey: string };
  LOGGLY_API_KEY: string;
  razorpay: { description: string; image?: string; theme?: { color: string } };
  paytm: { CHANNEL_ID: string; WEBSITE: string; INDUSTRY_TYPE_ID: string; ENVIRONMENT: string };
  envPaytmActive: boolean;
  /** The key for Google's maps. Without it, the app draws a plain map of its own. */
  mapsKey: string;

  priceReqFeature: boolean;
  RFQFeature: boolean;
  priceForRetail: boolean;
  limitedTimeDeal: boolean;
  productRatings: boolean;
  productSharing: boolean;
  shareCatalogue: boolean;
  subscriptionFeature: boolean;
  referralFeature: boolean;
  resellingFeature: boolean;
  membership: boolean;
  multiRegion: boolean;
  multiVendor: boolean;
  pickDrop: boolean;
  appointmentFeature: boolean;
  deliveryFeature: boolean;
  isDeliveryBasedKm: boolean;
  isDeliveryBasedOnWeight: boolean;
  socialSigin: boolean;
  openAlgoliaSearch: boolean;
  userSignature: boolean;
  appAccessOnApproval: boolean;
  /** Whether the profile names the maker of the app, with a link to `brandingUrl`. */
  brandingApp: boolean;
  brandingUrl: string;

  scrollLimit: number;
  usersScrollLimit: number;
  shopProductsLimit: number;
  broadcastLimit: number;
  qtyLeft: number;
  orderUploadedDocImgsLimit: number;
  productImageLimit?: number;
  timeToUpdateAgentLocation: number;

  storeName: string;
  orderIdPrefix: string;
  defaultCountryCode: string;
  currencyCode: string;
  taxType: string;
  defaultProductView: 'list' | 'grid';
  deliveryBikeurl: string;
  destinationMarkerUrl: string;
  appSharingImg: string;
  DEFAULT_APP_LANG?: string;
}

const localServer: Environment['firebase'] = {
  apiKey: 'local',
  authDomain: 'localhost',
  projectId: 'corner-shop',
  databaseURL: 'http://localhost:4301',
  storageBucket: 'corner-shop.local',
  messagingSenderId: '',
  appId: 'local',
  measurementId: '',
  region: 'asia-south1',
};

export const environment: Environment = {
  production: true,
  firebase: typeof CLOUD === 'undefined' ? localServer : CLOUD,

  ALGOLIA_APP_ID: '',
  ALGOLIA_APP_KEY: 'local',
  LOGGLY_API_KEY: '',
  razorpay: {
    description: 'Mirt Payment',
    image: 'assets/img/shop-logo-center.png',
    theme: { color: '#f4eb34' },
  },
  paytm: {
    CHANNEL_ID: 'WAP',
    WEBSITE: 'DEFAULT',
    INDUSTRY_TYPE_ID: 'Retail',
    ENVIRONMENT: 'production',
  },
  envPaytmActive: true,
  mapsKey: '',

  priceReqFeature: false,
  RFQFeature: false,
  priceForRetail: false,
  limitedTimeDeal: false,
  productRatings: false,
  productSharing: true,
  shareCatalogue: false,
  subscriptionFeature: false,
  referralFeature: false,
  resellingFeature: false,
  membership: false,
  multiRegion: false,
  multiVendor: false,
  pickDrop: false,
  appointmentFeature: false,
  deliveryFeature: false,
  isDeliveryBasedKm: false,
  isDeliveryBasedOnWeight: false,
  socialSigin: false,
  openAlgoliaSearch: false,
  userSignature: false,
  appAccessOnApproval: false,
  brandingApp: false,
  brandingUrl: 'https://tarnwick.example',

  scrollLimit: 20,
  usersScrollLimit: 20,
  shopProductsLimit: 50,
  broadcastLimit: 24,
  qtyLeft: 5,
  orderUploadedDocImgsLimit: 5,
  timeToUpdateAgentLocation: 30000,

  storeName: 'Mirt',
  orderIdPrefix: 'ORD',
  defaultCountryCode: '+91',
  currencyCode: 'INR',
  taxType: 'GST',
  defaultProductView: 'list',
  deliveryBikeurl: 'assets/img/delivery-bike.png',
  destinationMarkerUrl: 'assets/img/map-marker.png',
  appSharingImg: 'assets/img/shop-logo-center.png',
};

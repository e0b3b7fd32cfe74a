// The home page: sections of every kind, banners, best sellers, offers and the pop-up.
import type { Fields } from '../db.ts';
import { productRecords } from './products.ts';
import {
  type Calendar,
  IN_ALL_REGIONS,
  picture,
  type RecordsByPath,
  SampleFileUrl,
  widgetPicture,
} from './sample.ts';

const VIDEO = 'aqz-KE-bpKQ';

export function homepageRecords(calendar: Calendar): RecordsByPath {
  return {
    'pages/homepage': {
      name: 'Corner Shop',
      sections: SECTIONS.map(([type, widgetID, sectionName]) => ({
        type,
        widgetID,
        sectionName,
        ...IN_ALL_REGIONS,
      })),
    },
    'pages/gifts': {
      name: 'Gifts',
      sections: [
        {
          type: 'textBlock',
          widgetID: 'gift-text',
          sectionName: 'Something nice',
          ...IN_ALL_REGIONS,
        },
        { type: 'productList', widgetID: 'gift-ideas', sectionName: 'Ideas', ...IN_ALL_REGIONS },
      ],
    },
    ...widgets(calendar),
    ...promotions(calendar),
  };
}

const SECTIONS = [
  ['bannerSlider', 'home-slides', ''],
  ['categories', 'home-categories', 'Categories'],
  ['productCarousel', 'home-favourites', 'Favourites'],
  ['imagesBanner', 'home-pictures', ''],
  ['productList', 'home-breakfast', 'For breakfast'],
  ['brands', 'home-brands', 'Brands'],
  ['services', 'home-services', 'At your home'],
  ['vendors', 'home-vendors', 'From our partners'],
  ['imageBlock', 'home-kitchen', 'Our kitchen'],
  ['video', 'home-video', 'How we work'],
  ['textBlock', 'home-text', 'Good to know'],
  ['document', 'home-document', 'Gift baskets'],
  ['form', 'home-form', 'Wishes'],
] as const;

const link = (type: string, id = '', name = '', more: Fields = {}) => ({ type, id, name, ...more });

const LINKS = {
  vegetables: link('category', 'fruit-vegetables', 'Fruit and vegetables', {
    isSubcategories: true,
  }),
  lamp: link('product', 'table-lamp', 'Table lamp'),
  mangoes: link('product', 'mangoes', 'Mangoes'),
  home: link('category', 'home', 'Home', { isSubcategories: false }),
  gifts: link('page', 'gifts', 'Gifts'),
  friends: link('refer_and_earn'),
};

function widgets(calendar: Calendar): RecordsByPath {
  const products = productRecords(calendar);
  const createWidgetProducts = (widget: string, ids: string[]): RecordsByPath => ({
    [`widgets/${widget}`]: {},
    ...Object.fromEntries(
      ids.map((id, position) => [
        `widgets/${widget}/products/${id}`,
        { data: products[id], sortedAt: calendar.dateInDays(-position) },
      ]),
    ),
  });
  const createSlides = (
    widget: string,
    entries: [art: string, target: Fields][],
  ): RecordsByPath => ({
    [`widgets/${widget}`]: {},
    ...Object.fromEntries(
      entries.map(([art, target], position) => [
        `widgets/${widget}/slides/${position + 1}`,
        {
          active: true,
          createdAt: calendar.dateInDays(-position),
          image: widgetPicture(`widgets/${widget}/slides/${position + 1}.png`, art),
          link: target,
        },
      ]),
    ),
  });
  return {
    ...createSlides('home-slides', [
      ['banner-fresh', LINKS.vegetables],
      ['banner-household', LINKS.home],
    ]),
    ...createSlides('home-pictures', [
      ['product-mangoes', LINKS.mangoes],
      ['product-lamp-lit', LINKS.gifts],
    ]),
    ...createWidgetProducts('home-favourites', [
      'mangoes',
      'tomatoes',
      'assam-tea',
      'croissants',
      'table-lamp',
    ]),
    ...createWidgetProducts('home-breakfast', ['milk', 'white-bread', 'strawberry-jam']),
    ...createWidgetProducts('farm-goods', ['goat-cheese']),
    ...createWidgetProducts('gift-ideas', ['breakfast-box', 'table-lamp', 'cushion']),
    'widgets/home-categories': {
      categoryList: [
        'fruit-vegetables',
        'grocery',
        'bakery',
        'kitchen',
        'home',
        'clothing',
        'services',
      ],
    },
    'widgets/home-brands': { brandList: ['green-field', 'daily-oven', 'hearth', 'loom'] },
    'widgets/home-services': { serviceList: ['knife-sharpening', 'garden-help'] },
    'widgets/home-vendors': { vendorsList: ['vikram', 'hill-farm'] },
    'widgets/home-kitchen': {
      coverImage: widgetPicture('widgets/home-kitchen/cover.png', 'product-pizza'),
      description: '<p>Pizza and rolls, hot at your door in 40 minutes.</p>',
    },
    'widgets/home-video': {
      coverImage: widgetPicture('widgets/home-video/cover.png', 'banner-fresh'),
      description: '<p>One morning at the market, in two minutes.</p>',
      videoID: VIDEO,
    },
    'widgets/home-text': {
      description:
        '<p>We deliver every day from 9 to 20. Empty bottles and boxes? <b>Give them to the driver.</b></p>',
    },
    'widgets/gift-text': {
      description: '<p>Wrapped by hand, with a card if you like. Tell us in the comment.</p>',
    },
    'widgets/farm-text': {
      description:
        '<p>Forty goats, two people and a small dairy. What we make on Monday is with you on Tuesday.</p>',
    },
    'widgets/home-document': {
      coverImage: widgetPicture('widgets/home-document/cover.png', 'product-breakfast-box'),
      description: 'All baskets and their prices.',
      btnTxt: 'Open the list',
      pdfUrl: new SampleFileUrl('widgets/home-document/price-list.pdf', 'price-list.pdf'),
    },
    'widgets/cushion-form': {
      formTitle: 'A cover of your own',
      fields: [
        { name: 'Colour', type: 'text', required: true, options: [] },
        { name: 'How many', type: 'number', required: true, options: [] },
        { name: 'Email', type: 'email', required: false, options: [] },
      ],
    },
    'widgets/home-form': {
      formTitle: 'What should we have in the shop?',
      banner: picture('widgets/home-form/banner.png', 'banner-household'),
      fields: [
        { name: 'Your wish', type: 'textarea', required: true, options: [] },
        {
          name: 'Department',
          type: 'select',
          required: true,
          options: ['Food', 'Home', 'Clothing', 'Something else'],
        },
        { name: 'Needed by', type: 'date', required: false, options: [] },
        { name: 'Picture', type: 'document', required: false, options: [] },
      ],
      allowMultiple: true,
    },
  };
}

function promotions(calendar: Calendar): RecordsByPath {
  const products = productRecords(calendar);
  const createSlide = (art: string, index: number, target: Fields): RecordsByPath => ({
    [`features/banners/images/image${index}`]: {
      active: true,
      org: picture(`banners/images/image${index}/image${index}.png`, art).url,
      link: target,
      uploadedAt: calendar.dateInDays(-7),
    },
  });
  const createOffer = (
    id: string,
    position: number,
    name: string,
    description: string,
    art: string,
    target: Fields,
  ): RecordsByPath => ({
    [`offers/${id}`]: {
      name,
      description,
      images: [picture(`offers/${id}/images/${id}.png`, art)],
      sortedAt: calendar.dateInDays(-position),
      link: { link: target },
    },
  });
  return {
    'features/banners': { isActive: true },
    ...createSlide('banner-household', 1, LINKS.lamp),
    ...createSlide('banner-fresh', 2, LINKS.vegetables),
    ...createSlide('product-flowers', 3, LINKS.friends),
    'features/bestsellers': { isActive: true },
    ...Object.fromEntries(
      ['mangoes', 'bananas', 'basmati-rice', 'assam-tea', 'table-lamp'].map((id, position) => [
        `features/bestsellers/products/${id}`,
        { data: products[id], sortedAt: calendar.dateInDays(-position) },
      ]),
    ),
    ...createOffer(
      'tea-time',
      0,
      'Tea time',
      '<p>10% off Assam tea, for three days.</p>',
      'product-tea',
      link('product', 'assam-tea', 'Assam tea 250 g'),
    ),
    ...createOffer(
      'clean-home',
      1,
      'Clean home',
      '<p>Everything for the house, up to 20% off.</p>',
      'banner-household',
      LINKS.home,
    ),
    ...createOffer(
      'bring-a-friend',
      2,
      'Bring a friend',
      '<p>50 for your friend, 30 for you.</p>',
      'product-flowers',
      LINKS.friends,
    ),
    'features/promoPopup': {
      active: true,
      banner: picture('promo/popup-1.png', 'greeting'),
      link: LINKS.mangoes,
    },
    'features/promoVideo': {
      active: true,
      thumbnail: picture('promo/video-1.png', 'banner-fresh'),
      videoId: VIDEO,
    },
  };
}

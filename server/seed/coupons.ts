import { productEntry } from './products.ts';
import type { Calendar, RecordsByPath } from './sample.ts';

export function couponRecords(calendar: Calendar): RecordsByPath {
  const coupon = {
    qty: 500,
    perUser: 1,
    minOrderAmount: 100,
    type: 'percentage',
    maxDiscount: 0,
    validUpto: calendar.dateInDays(60).toISOString(),
    usage: 0,
    notApplicableProducts: [],
    applicableStatus: 'all',
  };
  return {
    'features/coupons': { showAllCoupons: true },
    'features/coupons/codes/welcome10': {
      ...coupon,
      name: 'WELCOME10',
      amount: 10,
      maxDiscount: 50,
      description: '10% off your first order, up to 50',
      createdAt: calendar.dateInDays(-60),
    },
    'features/coupons/codes/flat75': {
      ...coupon,
      name: 'FLAT75',
      type: 'flat',
      amount: 75,
      minOrderAmount: 500,
      perUser: 3,
      codAvailable: false,
      description: '75 off from 500, when you pay online',
      createdAt: calendar.dateInDays(-30),
    },
    'features/coupons/codes/tea20': {
      ...coupon,
      name: 'TEA20',
      amount: 20,
      maxDiscount: 100,
      perUser: 5,
      notApplicableProducts: [productEntry('assam-tea', calendar)],
      applicableStatus: 'selected',
      description: '20% off tea',
      createdAt: calendar.dateInDays(-10),
    },
    'features/coupons/codes/summer': {
      ...coupon,
      name: 'SUMMER',
      amount: 15,
      maxDiscount: 80,
      validUpto: calendar.dateInDays(-20).toISOString(),
      description: '15% off in summer',
      createdAt: calendar.dateInDays(-120),
    },
  };
}

import type { ProductRecord } from '../catalogue/product';
import type { AppliedCoupon, CouponCode, CouponRequest, StoredCouponCode } from './coupon-code';

declare global {
  interface BusTopics {
    'coupon-codes:getAllCouponCodes': [];
    'coupon-codes:publishAllCouponCodes': [coupons: StoredCouponCode[]];
    'coupon-codes:noCouponCodes': [];
    'coupon-codes:removeSubs': [];

    'coupon-codes:addNewCouponCode': [coupon: Omit<CouponCode, 'createdAt'>];
    'coupon-codes:addNewCouponCodeSuccess': [];
    'coupon-codes:couponCodeAlreadyExists': [name: string];
    'coupon-codes:editCouponCode': [id: string, changes: Partial<CouponCode>];
    'coupon-codes:editCouponCodeSuccess': [];
    'coupon-codes:deleteCouponCode': [id: string];
    'coupon-codes:deleteCouponCodeSuccess': [];
    'coupon-codes:deleteEditCouponCode': [id: string];
    'coupon-codes:deleteEditCouponCodeSuccess': [];

    'coupon-codes:addProductAsNotApplicable': [product: ProductRecord, id: string];
    'coupon-codes:addProductAsNotApplicableSuccess': [added: ProductRecord];
    'coupon-codes:removeNotApplicableProduct': [remaining: ProductRecord[], id: string];
    'coupon-codes:removeNotApplicableProductSuccess': [remaining: ProductRecord[]];
    'coupon-codes:updateApplicableStatus': [
      status: NonNullable<CouponCode['applicableStatus']>,
      id: string,
    ];
    'coupon-codes:updateApplicableStatusSuccess': [
      status: NonNullable<CouponCode['applicableStatus']>,
    ];

    /** Answered by one of the next two. */
    'coupon-codes:verifyCouponCode': [request: CouponRequest];
    'coupon-codes:couponCodeApplied': [coupon: AppliedCoupon];
    'coupon-codes:couponCodeNotApplied': [reason: string];
  }
}

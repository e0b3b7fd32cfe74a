import { isPlatform } from '@ionic/core/components';
import type { StoredUser } from '../../../account/user';
import type { UserAddress } from '../../../addresses/user-address';
import type { Order } from '../../order';
import type { ManualOrderLines } from './lines';

/** What staff have chosen and typed in the form. */
export interface ManualOrderInput {
  createdAt: Date;
  customer?: StoredUser;
  address: UserAddress;
  /** Defaults to the delivery address. */
  billingAddress?: UserAddress;
  customerGstNo: string;
  isQuotation: boolean;
  amounts: ReturnType<ManualOrderLines['amounts']>;
}

/** Returns the order to send. The caller sets `msgId`, and the server adds the order's number. */
export function createManualOrder({
  createdAt,
  customer,
  isQuotation,
  amounts,
  address,
  billingAddress = address,
  customerGstNo,
}: ManualOrderInput): Order {
  const { id = '', name = '' } = customer ?? {};
  return {
    orderId: null,
    msgId: '',
    status: isQuotation ? 'Pending' : 'Confirmed',
    ...(isQuotation && { orderType: 'quotation' }),
    createdAt,
    autoConfirmOrder: true,
    metaData: {
      source: 'manual',
      inventoryManaged: false,
      device: isPlatform('android') ? 'android' : 'ios',
    },
    region: '',
    vendorId: '',
    discount: 0,

    userId: id,
    userName: name,
    address,
    billingAddress,
    customerGstNo: customerGstNo.trim(),

    ...amounts,
    couponId: '',
    couponName: '',
    cashbackAmount: 0,
    payment: { completed: false, mode: 'cash', details: { amount: amounts.totalAmountToPaid } },

    scheduledDate: '',
    scheduledTime: '',
    storePickupObj: {},
    uploadedDoc: { name: '', uploads: [] },
  };
}

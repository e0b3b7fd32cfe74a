import { isPlatform } from '@ionic/core/components';
import { rounded } from '../../../../../common/money.ts';
import type { Order } from '../../order';
import type CreateOrderPage from './create-order.page';

/** The order as it stands. The store gives it its number, and the service the place of its notice. */
export function manualOrder(page: CreateOrderPage): Order {
  const { lines } = page;
  const { products, totalMrp, discountOnMrp, totalGst, totalPayable, deliveryGstObj, delivery } =
    lines.prices();
  const additionalDiscount = Math.min(totalPayable, lines.additionalDiscount() ?? 0);
  const totalAmountToPaid = rounded(totalPayable - additionalDiscount);
  const { id = '', name = '', phoneNo = '' } = page.selectedUser() ?? {};
  const receiver = { name, phoneNo };
  const address = { ...page.userAddress(), ...receiver };
  const isQuotation = page.isQuotationOrder();
  return {
    orderId: null,
    msgId: '',
    status: isQuotation ? 'Pending' : 'Confirmed',
    ...(isQuotation && { orderType: 'quotation' }),
    createdAt: page.createdAt,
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
    billingAddress: page.shippingSameAsBilling()
      ? address
      : { ...page.billingAddress(), ...receiver },
    customerGstNo: page.customerGstNo().trim(),

    products,
    productsPrice: rounded(
      products.reduce((sum, { price, quantity }) => sum + price * quantity, 0),
    ),
    totalMrp,
    discountOnMrp,
    couponDiscount: 0,
    couponId: '',
    couponName: '',
    membershipDiscount: 0,
    additionalDiscount,
    delivery: delivery.deliveryCost,
    deliveryGstObj: { value: deliveryGstObj.value, total: deliveryGstObj.total },
    defaultGst: totalGst,
    totalAmountToPaid,
    cashbackAmount: 0,
    payment: { completed: false, mode: 'cash', details: { amount: totalAmountToPaid } },

    scheduledDate: '',
    scheduledTime: '',
    storePickupObj: {},
    uploadedDoc: { name: '', uploads: [] },
  };
}

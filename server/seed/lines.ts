// Cart and order lines of the sample goods, built as the client builds them.
import { type CatalogPrices, unitPrice } from '../../common/line-price.ts';
import type { Fields } from '../db.ts';
import { products } from './products.ts';
import type { Calendar } from './sample.ts';

export interface Line extends Fields {
  productId: string;
  name: string;
  quantity: number;
  price: number;
  mrpPrice?: number;
  gst: number;
  gstExclusive: boolean;
  vendorId: string;
}

interface Row {
  weight: string;
  totalQuantity: string;
  shippingWeight: number;
  sku: string;
}

/** A line of a product; products with sizes, weights or packs take the label of one. */
export function line(calendar: Calendar, id: string, quantity: number, label?: string): Line {
  const product = products(calendar)[id];
  const unit = product && unitPrice(product as CatalogPrices, quantity, label);
  if (!unit) throw new Error(`The sample store has no "${id}" ${label ?? ''}.`);
  const { price, mrpPrice, perPcPrice } = unit;
  const row = (product['priceList'] as Row[]).find((candidate) => candidate.weight === label);
  return {
    productId: id,
    name: product['prodName'] as string,
    img: product['coverPic'],
    description: row?.weight ?? (product['prodDesc'] as string).replace(/<[^>]*>/g, ''),
    quantity,
    price,
    ...(mrpPrice !== undefined && { mrpPrice }),
    commentMsg: '',
    commentImgs: [],
    maxQty: 0,
    minQty: 1,
    gst: product['gst'] as number,
    gstExclusive: product['gstExclusive'] === true,
    status: true,
    stopWhenNoQty: product['stopWhenNoQty'],
    totalQty: row?.totalQuantity ?? product['productQty'],
    hsn: '',
    sku: row?.sku ?? product['productCode'],
    barcode: '',
    barcodeNo: product['barcodeNo'],
    shippingWt: row?.shippingWeight ?? product['shippingWeight'],
    extraCharges: { charge: 0 },
    isCod: product['isCod'] ?? true,
    vendorId: product['vendorId'] as string,
    priceSlabs: { active: product['priceSlabs'] !== undefined },
    templateId: product['templateId'] ?? '',
    ...(product['productType'] !== undefined && { orderType: product['productType'] }),
    ...(row && {
      pack: {
        weight: row.weight,
        variantType: product['variantType'],
        price,
        ...(perPcPrice !== undefined && { perPcPrice }),
      },
    }),
  };
}

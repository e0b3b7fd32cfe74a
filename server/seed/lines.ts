// Creates cart and order lines for the sample products, with the same functions as the app.
import { unitPrice } from '../../common/line-price.ts';
import { createProductLine } from '../../common/product-line.ts';
import type { ProductRecord } from '../../common/records.ts';
import type { Fields } from '../db.ts';
import { productRecords } from './products.ts';
import type { Calendar } from './sample.ts';

export interface SampleLine extends Fields {
  productId: string;
  name: string;
  quantity: number;
  price: number;
  mrpPrice?: number;
  gst: number;
  gstExclusive: boolean;
  vendorId: string;
}

/** Creates a line. If the product has variants, `label` chooses one. */
export function createSampleLine(
  calendar: Calendar,
  id: string,
  quantity: number,
  label?: string,
): SampleLine {
  const product = productRecords(calendar)[id] as unknown as ProductRecord & { prodDesc: string };
  const unit = product && unitPrice(product, quantity, label);
  if (!unit) throw new Error(`The sample store has no "${id}" ${label ?? ''}.`);
  const row = product.priceList?.find(({ weight }) => weight === label);
  const line = createProductLine({ productId: id }, product, quantity, unit, row);
  const text = product.prodDesc.replace(/<[^>]*>/g, '');
  return { ...line, description: line.description || text };
}

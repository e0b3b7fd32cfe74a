// A line of a cart or an order, made of a product as it is sold.
import { piecesPerPack, type UnitPrice } from './line-price.ts';
import type { ProductRecord } from './records.ts';

/** One row of a price list: a pack, a size or a weight. */
type Row = NonNullable<ProductRecord['priceList']>[number];

/** Where a product is kept: an option of another one below that. */
interface Place {
  productId: string;
  parentProductId?: string;
}

/** `price` is that of the product, or of the row where one is bought. */
export function createProductLine<Product extends ProductRecord>(
  { productId, parentProductId }: Place,
  product: Product,
  quantity: number,
  { price, mrpPrice }: UnitPrice,
  row?: Row,
) {
  const { color, extraCharges, productType } = product;
  const sold = row ?? product;
  return {
    productId,
    ...(parentProductId && { parentProductId }),
    name: product.prodName,
    description: row?.weight ?? '',
    // The pictures of an option's rows are copies of its product's, in that one's colour.
    img: (!parentProductId && row?.images?.[0]) || product.coverPic,
    ...(color?.name && { color: color as NonNullable<Product['color']> }),
    ...(row && {
      pack: {
        weight: row.weight,
        variantType: product.variantType || 'variant',
        price,
        // The staff may change the number of pieces, at the price of each that was agreed.
        ...(product.variantType === 'pieces' && {
          perPcPrice: price / piecesPerPack(product, row.weight),
        }),
      },
    }),
    quantity,
    price,
    ...(mrpPrice !== undefined && { mrpPrice }),
    priceSlabs: { active: product.priceSlabs?.active === true },
    gst: product.gst ?? 0,
    gstExclusive: product.gstExclusive ?? false,
    extraCharges: extraCharges?.active ? extraCharges : { charge: 0 },
    isCod: product.isCod ?? true,
    maxQty: product.maxQty || 0,
    minQty: product.minQty || 1,
    totalQty: (row ? row.totalQuantity : product.productQty) || '',
    stopWhenNoQty: product.stopWhenNoQty ?? false,
    status: product.status ?? true,
    ...(productType && { orderType: productType }),
    templateId: product.templateId ?? '',
    vendorId: product.vendorId ?? '',
    hsn: product.hsnCode ?? '',
    sku: row?.sku ?? product.productCode ?? '',
    barcode: sold.barcode ?? '',
    barcodeNo: sold.barcodeNo ?? '',
    shippingWt: sold.shippingWeight ?? 0,
    commentMsg: '',
    commentImgs: [],
  };
}

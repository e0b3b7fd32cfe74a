// Creates a line of a cart or an order from a product.
import { piecesPerPack, type UnitPrice } from './line-price.ts';
import type { ProductRecord } from './records.ts';

/** A variant of a product: a pack, size or weight from its price list. */
type PriceListVariant = NonNullable<ProductRecord['priceList']>[number];

/** Where a product is stored. A colour option is stored below its parent product. */
interface ProductIds {
  productId: string;
  parentProductId?: string;
}

/** Whether customers can buy a product. The store or its vendor can switch it off, and a showcase product is only shown. */
export const isForSale = ({
  inactiveByVendor,
  productType,
  status,
}: Pick<ProductRecord, 'inactiveByVendor' | 'productType' | 'status'>): boolean =>
  status !== false && !inactiveByVendor && productType !== 'showcase';

/** `price` is the price of the product, or of the variant if one is bought. */
export function createProductLine<Product extends ProductRecord>(
  { productId, parentProductId }: ProductIds,
  product: Product,
  quantity: number,
  { price, mrpPrice }: UnitPrice,
  row?: PriceListVariant,
) {
  const { color, extraCharges, productType } = product;
  const variantOrProduct = row ?? product;
  return {
    productId,
    ...(parentProductId && { parentProductId }),
    name: product.prodName,
    description: row?.weight ?? '',
    // Don't use the pictures of a colour option's variants: they are copies from the parent product, in its colour.
    img: (!parentProductId && row?.images?.[0]) || product.coverPic,
    ...(color?.name && { color: color as NonNullable<Product['color']> }),
    ...(row && {
      pack: {
        weight: row.weight,
        variantType: product.variantType || 'variant',
        price,
        // Needed if the staff change the number of pieces later: the agreed price per piece stays the same.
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
    barcode: variantOrProduct.barcode ?? '',
    barcodeNo: variantOrProduct.barcodeNo ?? '',
    shippingWt: variantOrProduct.shippingWeight ?? 0,
    commentMsg: '',
    commentImgs: [],
  };
}

// Vendors report how far they are with their own lines of an order. All vendors' lines are in one list, which no client may write
// directly.
import { isDeepStrictEqual } from 'node:util';
import type { OrderStepResult } from '../../common/order-steps.ts';
import { checkVendorStep, type VendorProgress, type VendorStep } from '../../common/vendor-step.ts';
import type { UnitsByLine } from '../../common/order-amounts.ts';
import { permissionDenied, type Person, toStepResult } from '../calls/callers.ts';
import { sendOrderMessage } from '../chat.ts';
import type { Host } from '../host.ts';
import type { Line, Order } from '../records.ts';
import { areUnitsRemoved, prepareUnitRemoval } from './unit-removal.ts';
import { readOrderWithLedger } from './order-value.ts';

/** Returns the order's lines and vendors after a vendor's step. */
export function applyVendorStep(
  { products, vendors }: Pick<Order, 'products' | 'vendors'>,
  vendorId: string,
  { lines, step }: VendorStep,
): Pick<Order, 'products' | 'vendors'> {
  const changedProducts = products.map((line, position) => {
    const vendorLine = lines.find(({ index }) => index === position);
    if (!vendorLine || line.vendorStatus?.id !== vendorId) return line;
    const isCancelled =
      line.vendorStatus.status === 'cancelled' || vendorLine.missing === line.quantity;
    const status: VendorProgress = isCancelled ? 'cancelled' : step;
    return { ...line, vendorStatus: { id: vendorId, unavailableQty: vendorLine.missing, status } };
  });
  const isShort = changedProducts.some(
    ({ vendorStatus }) =>
      vendorStatus && (vendorStatus.status === 'cancelled' || vendorStatus.unavailableQty > 0),
  );
  const status = step === 'notSet' && isShort ? 'partiallyCancelled' : step;
  return {
    products: changedProducts,
    vendors: vendors?.map((entry) => (entry.id === vendorId ? { ...entry, status } : entry)),
  };
}

/** Records a vendor's step without changing the lines of other vendors. */
export async function recordVendorStep(
  host: Host,
  id: string,
  person: Person,
  step: VendorStep,
): Promise<OrderStepResult> {
  const { uid: vendorId, name = '' } = person;
  let isCancelled = false;
  const result = await host.db.transaction(async (documents): Promise<OrderStepResult> => {
    isCancelled = false;
    const orderWithLedger = await readOrderWithLedger(documents, id);
    if (!orderWithLedger) throw permissionDenied();
    const { data, path } = orderWithLedger.order;
    const { products, vendors } = data;
    const verdict = checkVendorStep(person, data, step.step);
    const changes = applyVendorStep(data, vendorId, step);
    // This is a retry: the first response got lost.
    const isSame = isDeepStrictEqual(changes, { products, vendors });
    if (isSame && verdict !== 'never') return toStepResult('done');
    const currentLines = products.flatMap(({ quantity, vendorStatus: seen }, index) =>
      seen?.id === vendorId ? [{ index, quantity, seen }] : [],
    );
    const shownLines = step.lines.map(({ index, quantity, seen }) => ({ index, quantity, seen }));
    if (verdict !== 'yes') return toStepResult(verdict);
    if (!isDeepStrictEqual(currentLines, shownLines)) return toStepResult('lines');
    const unavailable = unavailableUnitsOf(changes.products, vendorId);
    // Units that the customer has received can't be unavailable.
    if (data.status === 'Delivered' && !areUnitsRemoved(data, unavailable))
      return toStepResult('Delivered');
    // Units that the vendor can't supply are taken off the order, as if the staff had done it.
    const changedOrder = {
      ...orderWithLedger,
      order: { ...orderWithLedger.order, data: { ...data, ...changes } },
    };
    const write = await prepareUnitRemoval(
      documents,
      changedOrder,
      unavailable,
      `${name} (vendor)`,
    );
    documents.update(path, { ...changes });
    isCancelled = write();
    return toStepResult('done');
  });
  if (isCancelled) await sendOrderMessage(host, id, 'Cancelled');
  return result;
}

const unavailableUnitsOf = (products: Line[], vendorId: string): UnitsByLine =>
  Object.fromEntries(
    products.flatMap(({ quantity, vendorStatus }, position) => {
      if (vendorStatus?.id !== vendorId) return [];
      return [
        [position, vendorStatus.status === 'cancelled' ? quantity : vendorStatus.unavailableQty],
      ];
    }),
  );

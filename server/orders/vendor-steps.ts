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
  vendor: string,
  { lines, step }: VendorStep,
): Pick<Order, 'products' | 'vendors'> {
  const changed = products.map((line, position) => {
    const own = lines.find(({ index }) => index === position);
    if (!own || line.vendorStatus?.id !== vendor) return line;
    const isCancelled = line.vendorStatus.status === 'cancelled' || own.missing === line.quantity;
    const status: VendorProgress = isCancelled ? 'cancelled' : step;
    return { ...line, vendorStatus: { id: vendor, unavailableQty: own.missing, status } };
  });
  const isShort = changed.some(
    ({ vendorStatus: line }) => line && (line.status === 'cancelled' || line.unavailableQty > 0),
  );
  const status = step === 'notSet' && isShort ? 'partiallyCancelled' : step;
  return {
    products: changed,
    vendors: vendors?.map((entry) => (entry.id === vendor ? { ...entry, status } : entry)),
  };
}

/** Records a vendor's step without changing the lines of other vendors. */
export async function recordVendorStep(
  host: Host,
  id: string,
  person: Person,
  step: VendorStep,
): Promise<OrderStepResult> {
  const { uid: vendor, name = '' } = person;
  let isCancelled = false;
  const answer = await host.db.transaction(async (documents): Promise<OrderStepResult> => {
    isCancelled = false;
    const found = await readOrderWithLedger(documents, id);
    if (!found) throw permissionDenied();
    const { data, path } = found.order;
    const { products, vendors } = data;
    const verdict = checkVendorStep(person, data, step.step);
    const changes = applyVendorStep(data, vendor, step);
    // This is a retry: the first response got lost.
    const isSame = isDeepStrictEqual(changes, { products, vendors });
    if (isSame && verdict !== 'never') return toStepResult('done');
    const own = products.flatMap(({ quantity, vendorStatus: seen }, index) =>
      seen?.id === vendor ? [{ index, quantity, seen }] : [],
    );
    const shown = step.lines.map(({ index, quantity, seen }) => ({ index, quantity, seen }));
    if (verdict !== 'yes') return toStepResult(verdict);
    if (!isDeepStrictEqual(own, shown)) return toStepResult('lines');
    const unavailable = unavailableUnitsOf(changes.products, vendor);
    // Units that the customer has received can't be unavailable.
    if (data.status === 'Delivered' && !areUnitsRemoved(data, unavailable))
      return toStepResult('Delivered');
    // Units that the vendor can't supply are taken off the order, as if the staff had done it.
    const changed = { ...found, order: { ...found.order, data: { ...data, ...changes } } };
    const write = await prepareUnitRemoval(documents, changed, unavailable, `${name} (vendor)`);
    documents.update(path, { ...changes });
    isCancelled = write();
    return toStepResult('done');
  });
  if (isCancelled) await sendOrderMessage(host, id, 'Cancelled');
  return answer;
}

const unavailableUnitsOf = (products: Line[], vendor: string): UnitsByLine =>
  Object.fromEntries(
    products.flatMap(({ quantity, vendorStatus: own }, position) => {
      if (own?.id !== vendor) return [];
      return [[position, own.status === 'cancelled' ? quantity : own.unavailableQty]];
    }),
  );

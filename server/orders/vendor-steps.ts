// Vendors report how far they are with their own lines of an order. All vendors' lines are in one list, which no client may write
// directly.
import { isDeepStrictEqual } from 'node:util';
import type { StepResult } from '../../common/order-steps.ts';
import { checkVendorStep, type VendorProgress, type VendorStep } from '../../common/vendor-step.ts';
import type { Units } from '../../common/order-amounts.ts';
import { permissionDenied, type Person, resultOf } from '../calls/callers.ts';
import { sendOrderMessage } from '../chat.ts';
import type { Host } from '../host.ts';
import type { Line, Order } from '../records.ts';
import { areRemoved, prepareRemoval } from './take-off.ts';
import { readOrderLedger } from './worth.ts';

/** Returns the order's lines and vendors after a vendor's step. */
export function withVendorStatus(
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
export async function changeVendorStatus(
  host: Host,
  id: string,
  person: Person,
  step: VendorStep,
): Promise<StepResult> {
  const { uid: vendor, name = '' } = person;
  let isCancelled = false;
  const answer = await host.db.transaction(async (documents): Promise<StepResult> => {
    isCancelled = false;
    const account = await readOrderLedger(documents, id);
    if (!account) throw permissionDenied();
    const { data, path } = account.order;
    const { products, vendors } = data;
    const verdict = checkVendorStep(person, data, step.step);
    const changes = withVendorStatus(data, vendor, step);
    // This is a retry: the first response got lost.
    const isSame = isDeepStrictEqual(changes, { products, vendors });
    if (isSame && verdict !== 'never') return resultOf('done');
    const own = products.flatMap(({ quantity, vendorStatus: seen }, index) =>
      seen?.id === vendor ? [{ index, quantity, seen }] : [],
    );
    const shown = step.lines.map(({ index, quantity, seen }) => ({ index, quantity, seen }));
    if (verdict !== 'yes') return resultOf(verdict);
    if (!isDeepStrictEqual(own, shown)) return resultOf('lines');
    const unavailable = unavailableUnitsOf(changes.products, vendor);
    // Units that the customer has received can't be unavailable.
    if (data.status === 'Delivered' && !areRemoved(data, unavailable)) return resultOf('Delivered');
    // Units that the vendor can't supply are taken off the order, as if the staff had done it.
    const changed = { ...account, order: { ...account.order, data: { ...data, ...changes } } };
    const write = await prepareRemoval(documents, changed, unavailable, `${name} (vendor)`);
    documents.update(path, { ...changes });
    isCancelled = write();
    return resultOf('done');
  });
  if (isCancelled) await sendOrderMessage(host, id, 'Cancelled');
  return answer;
}

const unavailableUnitsOf = (products: Line[], vendor: string): Units =>
  Object.fromEntries(
    products.flatMap(({ quantity, vendorStatus: own }, position) => {
      if (own?.id !== vendor) return [];
      return [[position, own.status === 'cancelled' ? quantity : own.unavailableQty]];
    }),
  );

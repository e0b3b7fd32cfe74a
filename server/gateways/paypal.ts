import { storeCurrency } from '../records.ts';
import type { Provider } from './provider.ts';

export const paypal: Provider = {
  reference: 'id',
  sandbox: {
    raw: (id, { status }) => ({ id, status: status === 'paid' ? 'COMPLETED' : 'CREATED' }),
    isCapturedLater: true,
    paid: (orderID) => ({ orderID }),
    /** A new order {purchase_units} at `orders`, and taking its money at `orders/{id}/capture`. */
    async call(sandbox, [orders, id, step], body, db) {
      if (orders !== 'orders') return undefined;
      if (id === undefined) {
        const units = body['purchase_units'] as { amount: { value: string } }[] | undefined;
        const amount = Number(units?.[0]?.amount.value);
        if (!(amount > 0)) return undefined;
        return { id: await sandbox.open('paypal', { amount, currency: await storeCurrency(db) }) };
      }
      const order = await sandbox.read(id);
      if (step !== 'capture' || order?.gateway !== 'paypal') return undefined;
      // Capturing twice takes the money once.
      if (order.status === 'approved') await sandbox.mark(id, 'paid');
      return (await sandbox.answer('paypal', id)).raw;
    },
  },
};

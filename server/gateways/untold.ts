import { RETURNED, toWallet } from '../book.ts';
import type { Host } from '../host.ts';
import { providers } from './all.ts';
import type { Begun } from './begun.ts';
import { proofOf } from './proof.ts';

const HOUR = 3_600_000;
/** Until then the phone may still tell what the money is for. */
const SOONEST = HOUR;
/** Then nobody pays any more. */
const LATEST = 7 * 24 * HOUR;

/** Puts into the customers' wallets what they have paid without their phones telling: the app was closed, or the phone lost. */
export async function settleUntold(host: Host): Promise<void> {
  const where: [string, '==', boolean][] = [['isOpen', '==', true]];
  for (const { path, data } of await host.db.query<Begun>('begunPayments', { where })) {
    const { mode, ref, userId, createdAt } = data;
    const age = host.now().getTime() - createdAt.getTime();
    if (age < SOONEST) continue;
    try {
      // In no currency: what the customer has only agreed to isn't taken this late.
      const { paid } = await host.gateways[mode].payment(ref, '');
      const details = { [providers[mode].reference]: ref };
      const proof = paid && (await proofOf(host, userId, mode, details, [ref]));
      if (proof) {
        const key = `returned-${mode}-${proof.ref}`;
        await toWallet(host, userId, proof, { key, message: RETURNED });
      } else if (age > LATEST) await host.db.update(path, { isOpen: false });
    } catch (error) {
      host.log(error, path);
    }
  }
}

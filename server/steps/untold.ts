import { RETURNED, toWallet } from '../book.ts';
import type { Doc } from '../db.ts';
import type { Host } from '../host.ts';
import { providers } from '../gateways/all.ts';
import type { Begun } from '../gateways/begun.ts';
import { proofOf } from '../gateways/proof.ts';

const HOUR = 3_600_000;
/** A provider that is slow must not keep the others waiting. */
const AT_ONCE = 20;

/** Puts into the customers' wallets what they have paid without their phones telling: the app was closed, or the phone lost. */
export async function settleUntold(host: Host): Promise<void> {
  const where: [string, '==', boolean][] = [['isOpen', '==', true]];
  const open = await host.db.query<Begun>('begunPayments', { where });
  while (open.length) {
    const settled = open.splice(0, AT_ONCE).map(async (begun) => {
      await settle(host, begun).catch((error: unknown) => host.log(error, begun.path));
    });
    await Promise.all(settled);
  }
}

async function settle(host: Host, { path, data }: Doc<Begun>): Promise<void> {
  const { mode, ref, userId, createdAt } = data;
  const age = host.now().getTime() - createdAt.getTime();
  // The phone may still tell what the money is for.
  if (age < HOUR) return;
  // In no currency: what the customer has only agreed to isn't taken this late.
  const { paid } = await host.gateways[mode].payment(ref, '');
  const details = { [providers[mode].reference]: ref };
  const proof = paid && (await proofOf(host, userId, mode, details, [ref]));
  if (proof) {
    const key = `returned-${mode}-${proof.ref}`;
    await toWallet(host, userId, proof, { key, message: RETURNED });
  } else if (age > 24 * HOUR) {
    await host.db.update(path, { isOpen: false });
  }
}

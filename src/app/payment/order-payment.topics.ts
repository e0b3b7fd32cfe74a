import type { TakenPayment, WalletPart } from './payable-order';

declare global {
  interface StoredValues {
    /** What gateways have taken without the store having answered yet, by the order's id. */
    unrecordedPayments: Record<string, TakenPayment>;
    /** What the wallet is to pay of orders that are paid by a proof, by the order's id, until the server has answered. */
    openWalletParts: Record<string, WalletPart>;
  }
}

declare global {
  interface StoredValues {
    /** The visible numbers of the orders in the agent's own list. The one added last comes first. */
    deliveryAgentOrdersList: number[];
  }
}
export {};

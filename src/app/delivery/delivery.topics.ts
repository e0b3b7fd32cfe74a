declare global {
  interface StoredValues {
    /** The visible numbers of the agent's own working list, the one entered last first. */
    deliveryAgentOrdersList: number[];
  }
}
export {};

declare global {
  interface BusTopics {
    'delivery:updateLatLongOfDeliveryAgent': [latitude: number, longitude: number];
    'delivery:getLatestLatLngOfDeliveryAgent': [agentId: string];
    /** Without values when the agent has never been on the way. */
    'delivery:publishLatestLatLngOfDeliveryAgent': [latitude?: number, longitude?: number];
  }
}
export {};

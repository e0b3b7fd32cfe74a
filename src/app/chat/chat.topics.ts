declare global {
  interface BusTopics {
    /** Asks for the live count of the store's messages that this person hasn't read. */
    'chat:getUnreadMsgOfAdmin': [uid: string];
    'chat:publishUnreadMsgOfAdmin': [count: number];
    makeUnreadAdminMsgsZero: [];
  }
}
export {};

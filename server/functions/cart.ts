/** Does nothing. Clients call this early, so that the server is awake when the checkout needs it. */
export const getUpdatedCartProducts = async (): Promise<null> => null;

import { setTimeout } from 'node:timers/promises';

/** How long the server waits before it asks a gateway about the same payment again, in milliseconds. */
export const throttleSettings = { pause: 5000 };

interface StatusRequest {
  /** When the gateway is asked, in milliseconds. */
  at: number;
  response: Promise<unknown>;
}

/** The latest request about each payment. */
const latestRequests = new Map<string, StatusRequest>();

/**
 * Sends a request about a payment to its gateway, after a pause if there was one just now. All calls during the pause share the
 * next request, but never an earlier one, because the customer may have paid since.
 */
export function throttleRequest<Response>(
  payment: string,
  send: () => Promise<Response>,
): Promise<Response> {
  const now = Date.now();
  const latestRequest = latestRequests.get(payment);
  if (latestRequest && latestRequest.at > now) return latestRequest.response as Promise<Response>;
  const startTime = Math.max(now, (latestRequest?.at ?? 0) + throttleSettings.pause);
  const response = startTime > now ? setTimeout(startTime - now).then(send) : send();
  const request = { at: startTime, response };
  latestRequests.set(payment, request);
  void setTimeout(startTime - now + throttleSettings.pause, undefined, { ref: false }).then(() => {
    if (latestRequests.get(payment) === request) latestRequests.delete(payment);
  });
  return response;
}

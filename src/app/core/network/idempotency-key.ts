import { newId } from '../data/new-id';

/** How long an identical request still counts as a retry, in milliseconds. */
const anHour = 60 * 60 * 1000;

/**
 * Gives each request an id that it keeps until the server has responded. A retry sends the same id, even after the user has left
 * the page, so the server acts only once. Use it for functions that create something, and keep it in a service. For new
 * documents, use `SingleRequest`.
 */
export class IdempotencyKey {
  private sent = { request: '', id: '', at: 0 };

  /** Returns the id to send with a request. `own` is the id to use if this isn't a retry. */
  of(request: unknown, own = newId()): string {
    const text = JSON.stringify(request);
    const isAgain = text === this.sent.request && Date.now() - this.sent.at < anHour;
    this.sent = { request: text, id: isAgain ? this.sent.id : own, at: Date.now() };
    return this.sent.id;
  }

  /** Call this when the server has responded. The next request then gets a new id, even if it is identical. */
  answered(): void {
    this.sent.request = '';
  }

  async send<Answer>(
    request: unknown,
    ask: (id: string) => Promise<Answer>,
    own?: string,
  ): Promise<Answer> {
    const answer = await ask(this.of(request, own));
    this.answered();
    return answer;
  }
}

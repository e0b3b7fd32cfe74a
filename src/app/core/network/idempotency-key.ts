import { newId } from '../data/new-id';

/** Who asks for the same this much later wants it once more. */
const anHour = 60 * 60 * 1000;

/**
 * What a request is called until the store has answered it. It outlives the page: who asks for the same again, not knowing
 * whether it has arrived, does so under the same id, and the store does it once.
 */
export class IdempotencyKey {
  private sent = { request: '', id: '', at: 0 };

  /** `own` is the id of another request. */
  of(request: unknown, own = newId()): string {
    const text = JSON.stringify(request);
    const isAgain = text === this.sent.request && Date.now() - this.sent.at < anHour;
    this.sent = { request: text, id: isAgain ? this.sent.id : own, at: Date.now() };
    return this.sent.id;
  }

  /** The next request is another one, even if it asks for the same. */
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

/** Who sends the same again this much later means another one. */
const anHour = 60 * 60 * 1000;

/**
 * Ids for requests whose answer may get lost. The same request, sent again a little later, goes out under the same id, and so
 * counts once.
 */
export class RequestIds {
  private open?: { request: string; id: string; sentAt: number };

  constructor(private readonly newId: () => string) {}

  /** The id that this request went out under before, when nobody knows whether it arrived. */
  unanswered(request: object): string | undefined {
    const { open } = this;
    const isSame = open?.request === JSON.stringify(request);
    return isSame && Date.now() - open.sentAt < anHour ? open.id : undefined;
  }

  idFor(request: object): string {
    const id = this.unanswered(request) ?? this.newId();
    this.open = { request: JSON.stringify(request), id, sentAt: Date.now() };
    return id;
  }

  answered(): void {
    this.open = undefined;
  }
}

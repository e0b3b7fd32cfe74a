const NAME = /[A-Za-z_]\w*/y;
const BLANK = /(?:\s|\/\/[^\n]*)*/y;

/** The text of access rules, read from its start to its end. Forms are regular expressions with the flag `y`. */
export class RulesText {
  private readonly source: string;
  /** How far it has been read. */
  at = 0;

  constructor(source: string) {
    this.source = source;
  }

  get line(): number {
    return this.lineAt(this.at);
  }

  get next(): string | undefined {
    return this.source[this.at];
  }

  fail(message: string, at = this.at): never {
    throw new Error(`Access rules, line ${this.lineAt(at)}: ${message}`);
  }

  /** What stands right here, if it has this form. */
  direct(form: RegExp): RegExpExecArray | null {
    form.lastIndex = this.at;
    const found = form.exec(this.source);
    if (found) this.at = form.lastIndex;
    return found;
  }

  /** Also comments. */
  skipBlank(): void {
    this.direct(BLANK);
  }

  /** The next text, if it has this form. */
  take(form: RegExp): string | undefined {
    this.skipBlank();
    return this.direct(form)?.[0];
  }

  /** Whether this comes next; then it is read. */
  sign(text: string): boolean {
    this.skipBlank();
    if (!this.source.startsWith(text, this.at)) return false;
    this.at += text.length;
    return true;
  }

  need(text: string): void {
    if (!this.sign(text)) this.fail(`"${text}" is missing.`);
  }

  name(): string {
    return this.take(NAME) ?? this.fail('a name is missing.');
  }

  quoted(): string | undefined {
    return this.take(/'[^'\n]*'|"[^"\n]*"/y)?.slice(1, -1);
  }

  /** Items with commas between them, up to a closing sign. */
  listed<T>(end: string, item: () => T): T[] {
    const items: T[] = [];
    while (!this.sign(end)) {
      if (items.length) this.need(',');
      items.push(item());
    }
    return items;
  }

  private lineAt(at: number): number {
    return this.source.slice(0, at).split('\n').length;
  }
}

const NAME = /[A-Za-z_]\w*/y;
const BLANK = /(?:\s|\/\/[^\n]*)*/y;

/** Reads the text of access rules from start to end. The regular expressions that its methods take need the flag `y`. */
export class RulesScanner {
  private readonly source: string;
  /** Index of the next character to read. */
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

  /** Reads the text at the current position, if it matches `form`. */
  direct(form: RegExp): RegExpExecArray | null {
    form.lastIndex = this.at;
    const found = form.exec(this.source);
    if (found) this.at = form.lastIndex;
    return found;
  }

  /** Skips whitespace and comments. */
  skipBlank(): void {
    this.direct(BLANK);
  }

  /** Skips whitespace, then reads the text that follows if it matches `form`. */
  take(form: RegExp): string | undefined {
    this.skipBlank();
    return this.direct(form)?.[0];
  }

  /** Skips whitespace, then reads `text` if it comes next. Returns whether it did. */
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

  /** Reads a list with commas between its items, up to and including `end`. */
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

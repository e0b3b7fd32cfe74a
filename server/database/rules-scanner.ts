const NAME = /[A-Za-z_]\w*/y;
const BLANK = /(?:\s|\/\/[^\n]*)*/y;

/** Reads the text of access rules from start to end. The regular expressions that its methods take need the flag `y`. */
export class RulesScanner {
  private readonly source: string;
  /** Index of the next character to read. */
  position = 0;

  constructor(source: string) {
    this.source = source;
  }

  get line(): number {
    return this.lineAt(this.position);
  }

  get nextCharacter(): string | undefined {
    return this.source[this.position];
  }

  fail(message: string, position = this.position): never {
    throw new Error(`Access rules, line ${this.lineAt(position)}: ${message}`);
  }

  /** Reads the text at the current position, if it matches `form`. */
  readMatchHere(form: RegExp): RegExpExecArray | null {
    form.lastIndex = this.position;
    const match = form.exec(this.source);
    if (match) this.position = form.lastIndex;
    return match;
  }

  /** Skips whitespace and comments. */
  skipBlank(): void {
    this.readMatchHere(BLANK);
  }

  /** Skips whitespace, then reads the text that follows if it matches `form`. */
  readMatch(form: RegExp): string | undefined {
    this.skipBlank();
    return this.readMatchHere(form)?.[0];
  }

  /** Skips whitespace, then reads `text` if it comes next. Returns whether it did. */
  accept(text: string): boolean {
    this.skipBlank();
    if (!this.source.startsWith(text, this.position)) return false;
    this.position += text.length;
    return true;
  }

  expect(text: string): void {
    if (!this.accept(text)) this.fail(`"${text}" is missing.`);
  }

  readName(): string {
    return this.readMatch(NAME) ?? this.fail('a name is missing.');
  }

  readString(): string | undefined {
    return this.readMatch(/'[^'\n]*'|"[^"\n]*"/y)?.slice(1, -1);
  }

  /** Reads a list with commas between its items, up to and including `end`. */
  readList<T>(end: string, item: () => T): T[] {
    const items: T[] = [];
    while (!this.accept(end)) {
      if (items.length) this.expect(',');
      items.push(item());
    }
    return items;
  }

  private lineAt(position: number): number {
    return this.source.slice(0, position).split('\n').length;
  }
}

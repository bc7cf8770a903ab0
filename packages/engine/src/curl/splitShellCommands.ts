// Splits text as a POSIX shell would, and runs and expands nothing. It is more lenient in one way: `&`, `;`, `<` and `>`
// inside a word stay in it, since a pasted address that lacks its quotes is meant whole.

export interface ShellCommand {
  words: string[];
  /** What `<`, `<<` or `<<<` hands to the command. */
  input?: { text: string } | { file: string };
  /** The words hold a `$NAME`, `$(…)` or backticks that a shell would have filled in. They stay as written. */
  hasExpansions: boolean;
  start: number;
  /** Where the line begins that follows the command and its input. */
  nextLine: number;
}

export interface ShellScript {
  /** What the commands' positions count in. */
  text: string;
  commands: ShellCommand[];
  /** The last word then ends with the text. */
  hasUnclosedQuote: boolean;
}

export const splitShellCommands = (text: string): ShellScript => new Splitter(text).split();

const escapes: Record<string, string> = {
  a: '\x07',
  b: '\b',
  e: '\x1b',
  E: '\x1b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
  v: '\v',
};

/** The text between `$'` and `'`. Bytes that follow each other make up UTF-8. */
function readEscapes(text: string): string {
  const sequence = /((?:\\x[\da-fA-F]{1,2}|\\[0-7]{1,3})+)|\\(?:u([\da-fA-F]{1,4})|U([\da-fA-F]{1,8})|(.))/gs;
  return text.replace(sequence, (whole, bytes?: string, short?: string, long?: string, letter?: string) => {
    if (letter) return escapes[letter] ?? (`\\'"?`.includes(letter) ? letter : whole);
    if (!bytes) return String.fromCodePoint(Math.min(Number.parseInt(short ?? long ?? '', 16), 0x10ffff));
    const codes = bytes.split('\\').slice(1);
    const values = codes.map((code) => Number(code.startsWith('x') ? `0${code}` : `0o${code}`));
    return new TextDecoder().decode(Uint8Array.from(values));
  });
}

class Splitter {
  private readonly text: string;
  private at = 0;
  private command = this.newCommand();
  private readonly script: ShellScript;
  /** Their texts begin with the next line. */
  private hereDocuments: { command: ShellCommand; end: string; stripsTabs: boolean }[] = [];

  constructor(text: string) {
    this.text = text.replaceAll('\r\n', '\n');
    this.script = { text: this.text, commands: [], hasUnclosedQuote: false };
  }

  private newCommand(): ShellCommand {
    return { words: [], hasExpansions: false, start: this.at, nextLine: Number.POSITIVE_INFINITY };
  }

  split(): ShellScript {
    while (this.at < this.text.length) {
      // Web pages and chats leave blanks behind the backslash of a continued line.
      if (this.take(/[^\S\n]+|\\[^\S\n]*(\n|$)|#.*|\d?>&\d/y)) continue;
      if (this.take(/\n/y)) {
        this.endCommand();
        this.readHereDocuments();
        this.endLine();
      } else if (this.take(/[;|]+|&+(?!>)/y)) this.endCommand();
      else if (!this.readRedirection()) this.command.words.push(this.readWord());
    }
    this.endCommand();
    return this.script;
  }

  /** Moves past a sticky pattern, if it stands here. */
  private take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const [found = ''] = pattern.exec(this.text) ?? [];
    this.at += found.length;
    return found;
  }

  private endCommand(): void {
    if (this.command.words.length > 0) this.script.commands.push(this.command);
    this.command = this.newCommand();
  }

  private endLine(): void {
    const { commands } = this.script;
    const first = commands.findLastIndex(({ nextLine }) => nextLine <= this.at) + 1;
    for (const command of commands.slice(first)) command.nextLine = this.at;
  }

  private readRedirection(): boolean {
    // `<name>` is a placeholder of a manual.
    const operator = this.take(/(<<<|<<-?|<(?![\w-]+>)|[\d&]?>>?)[ \t]*/y).trim();
    if (!operator) return false;
    const { command } = this;
    const word = this.readWord();
    if (operator === '<') command.input = { file: word };
    else if (operator === '<<<') command.input = { text: `${word}\n` };
    else if (operator.startsWith('<<'))
      this.hereDocuments.push({ command, end: word, stripsTabs: operator === '<<-' });
    return true;
  }

  private readHereDocuments(): void {
    for (const { command, end, stripsTabs } of this.hereDocuments.splice(0)) {
      let text = '';
      while (this.at < this.text.length) {
        if (stripsTabs) this.take(/\t*/y);
        const line = this.take(/[^\n]*\n?/y);
        if (line.trimEnd() === end) break;
        text += line;
      }
      command.input = { text };
    }
  }

  private readWord(): string {
    let word = '';
    for (;;) {
      const start = this.at;
      if (this.take(/'/y)) word += this.close(this.take(/[^']*/y), /'/y);
      else if (this.take(/\$'/y)) word += this.readWithEscapes();
      else if (this.take(/"/y)) word += this.readDoubleQuoted();
      else if (this.take(/\\\n/y)) continue;
      else word += this.take(/\\(?![^\S\n]*(\n|$))./sy).slice(1) || this.readExpansion() || this.readPlain();
      if (this.at === start) return word;
    }
  }

  private readPlain(): string {
    return this.take(/\{\{[^{}'"\n]*\}\}|[^\s'"\\$`;&|{]+|[${`]|&(?!&)|;(?=\w+=)/y);
  }

  private readWithEscapes(): string {
    const start = this.at;
    while (this.take(/[^'\\]+|\\.?/sy));
    return this.close(readEscapes(this.text.slice(start, this.at)), /'/y);
  }

  private readDoubleQuoted(): string {
    let text = '';
    for (;;) {
      if (this.take(/\\\n/y)) continue;
      const piece =
        this.take(/\\["\\$`]/y).slice(1) ||
        this.take(/\{\{[^{}"\\\n]*\}\}/y) ||
        this.readExpansion() ||
        this.take(/[^"\\$`{]+|[^"]/y);
      if (!piece) return this.close(text, /"/y);
      text += piece;
    }
  }

  private close(text: string, quote: RegExp): string {
    if (!this.take(quote)) this.script.hasUnclosedQuote = true;
    return text;
  }

  private readExpansion(): string {
    const start = this.at;
    if (this.take(/\$\(/y)) {
      for (let depth = 1; depth > 0 && this.at < this.text.length; ) {
        const piece = this.take(/'[^']*'|"[^"]*"|\\?./sy);
        depth += Number(piece === '(') - Number(piece === ')');
        if (depth > 0 && this.at === this.text.length) this.script.hasUnclosedQuote = true;
      }
    } else if (!this.take(/\$[A-Za-z_]\w*|\$\{[^{}\n]+\}|`[^`]*`/y)) return '';
    this.command.hasExpansions = true;
    return this.text.slice(start, this.at);
  }
}

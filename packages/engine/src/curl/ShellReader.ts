/** A place in a script, and what was noticed on the way there. */
export class ShellReader {
  at = 0;
  /** A `$NAME`, `$(…)` or the like was passed, which a shell would have filled in. */
  hasExpansions = false;
  /** The last word then ends with the text. */
  hasUnclosedQuote = false;

  constructor(readonly text: string) {}

  isAt(pattern: RegExp): boolean {
    pattern.lastIndex = this.at;
    return pattern.test(this.text);
  }

  /** Moves past a sticky pattern, if it stands here. */
  take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const [found = ''] = pattern.exec(this.text) ?? [];
    this.at += found.length;
    return found;
  }

  /** Moves past the quote behind a quoted text. */
  close(text: string, quote: RegExp): string {
    if (!this.take(quote)) this.hasUnclosedQuote = true;
    return text;
  }

  /** Moves past a `$(…)` or a variable. */
  takeExpansion(variable: RegExp): string {
    const start = this.at;
    if (this.take(/\$\(/y)) {
      for (let depth = 1; depth > 0 && this.at < this.text.length; ) {
        const piece = this.take(/'[^']*'|"[^"]*"|\\?./sy);
        depth += Number(piece === '(') - Number(piece === ')');
        if (depth > 0 && this.at === this.text.length) this.hasUnclosedQuote = true;
      }
    } else if (!this.take(variable)) return '';
    this.hasExpansions = true;
    return this.text.slice(start, this.at);
  }
}

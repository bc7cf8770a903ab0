import { BrokenText, DEEPEST_INDENT, type Indenter } from './Indenter';

const TAG = /<(\/?)([^\s<>/!?"']+)(?=[\s/>])(?:[^<>"']|"[^"<]*"|'[^'<]*')*>/y;
const DECLARATION = /<![A-Z](?:[^>["']|"[^"]*"|'[^']*'|\[[^\]]*\])*>/iy;
/** Passages that are copied as they stand, by how they begin and end. */
const PASSAGES = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
] as const;
/** What is unfinished at a piece's end is read again with the next. */
const LONGEST_TAG = 1024 * 1024;

/** Puts tags on lines of their own. Text stays as it is, with the tags that touch it. */
export class XmlIndenter implements Indenter {
  private readonly open: string[] = [];
  private rest = '';
  private passageEnd = '';
  private last: 'nothing' | 'opening' | 'markup' | 'text' = 'nothing';
  /** White space, until what follows shows whether it is part of a text. */
  private blank = '';

  push(piece: string): string {
    const text = this.rest + piece;
    const output: string[] = [];
    let at = 0;
    while (at < text.length) {
      const end = this.passageEnd
        ? this.copyPassage(text, at, output)
        : text[at] === '<'
          ? this.readMarkup(text, at, output)
          : this.readText(text, at, output);
      if (end === at) break;
      at = end;
    }
    this.rest = text.slice(at);
    if (this.rest.length > LONGEST_TAG) throw new BrokenText();
    return output.join('');
  }

  end(): string {
    if (this.rest || this.passageEnd || this.open.length > 0 || this.last === 'nothing')
      throw new BrokenText();
    return '';
  }

  private copyPassage(text: string, at: number, output: string[]): number {
    const found = text.indexOf(this.passageEnd, at);
    // The last two characters may be the start of its end.
    const end = found < 0 ? Math.max(at, text.length - 2) : found + this.passageEnd.length;
    if (found >= 0) this.passageEnd = '';
    output.push(text.slice(at, end));
    return end;
  }

  private readText(text: string, at: number, output: string[]): number {
    const next = text.indexOf('<', at);
    const passage = text.slice(at, next < 0 ? undefined : next);
    if (this.last !== 'text' && /^[ \t\r\n]*$/.test(passage)) this.blank += passage;
    else if (this.open.length === 0) throw new BrokenText();
    else this.write(passage, 'text', true, output);
    return at + passage.length;
  }

  /** Gives `at` again where the markup isn't whole yet. */
  private readMarkup(text: string, at: number, output: string[]): number {
    const passage = PASSAGES.find(([start]) => text.startsWith(start, at));
    if (passage) {
      const isText = passage[1] === ']]>';
      this.write(passage[0], isText ? 'text' : 'markup', isText, output);
      this.passageEnd = passage[1];
      return at + passage[0].length;
    }
    const pattern = text[at + 1] === '!' ? DECLARATION : TAG;
    pattern.lastIndex = at;
    const [tag, closes, name] = pattern.exec(text) ?? [];
    if (!tag) return at;
    if (closes && this.open.pop() !== name) throw new BrokenText();
    const opens = name !== undefined && !closes && !tag.endsWith('/>');
    this.write(tag, opens ? 'opening' : 'markup', Boolean(closes) && this.last === 'opening', output);
    if (opens) this.open.push(name);
    return at + tag.length;
  }

  private write(token: string, kind: typeof this.last, staysInLine: boolean, output: string[]): void {
    if (staysInLine || this.last === 'text') output.push(this.blank);
    else if (this.last !== 'nothing')
      output.push('\n', '  '.repeat(Math.min(this.open.length, DEEPEST_INDENT)));
    output.push(token);
    this.blank = '';
    this.last = kind;
  }
}

// Splits text as the shell would that it was written for, and runs and expands nothing. It is more lenient in one way:
// `&`, `;`, `<` and `>` inside a word stay in it, since a pasted address that lacks its quotes is meant whole.
import { ShellReader } from './ShellReader';
import { shellOf } from './shellOf';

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

export const splitShellCommands = (text: string): ShellScript =>
  new Splitter(text.replaceAll('\r\n', '\n')).split();

/** The line before them should have said that it goes on, but chats and web pages lose such signs. */
const furtherOptions = /\n[^\S\n]*(?=-[A-Za-z]|--[a-z][a-z-]+[\s=])/y;

class Splitter extends ShellReader {
  private command = this.newCommand();
  private readonly commands: ShellCommand[] = [];
  private shell = shellOf('');
  /** Their texts begin with the next line. */
  private hereDocuments: { command: ShellCommand; end: string; stripsTabs: boolean }[] = [];

  private newCommand(): ShellCommand {
    return { words: [], hasExpansions: false, start: this.at, nextLine: Number.POSITIVE_INFINITY };
  }

  split(): ShellScript {
    this.startLine();
    while (this.at < this.text.length) {
      if (this.take(/[^\S\n]+|#.*|\d?>&\d/y) || this.take(this.shell.continuation)) continue;
      if (this.isCurl() && this.take(furtherOptions)) continue;
      if (this.take(/\n/y)) {
        this.endCommand();
        this.readHereDocuments();
        this.startLine();
      } else if (this.take(/[;|]+|&+(?!>)/y)) this.endCommand();
      else if (!this.readRedirection()) this.command.words.push(this.shell.readWord(this));
    }
    this.endCommand();
    const { text, commands, hasUnclosedQuote } = this;
    return { text, commands, hasUnclosedQuote };
  }

  private isCurl(): boolean {
    return this.hereDocuments.length === 0 && /^curl(\.exe)?$/.test(this.command.words[0] ?? '');
  }

  private endCommand(): void {
    if (this.command.words.length > 0) this.commands.push(this.command);
    this.command.hasExpansions = this.hasExpansions;
    this.hasExpansions = false;
    this.command = this.newCommand();
  }

  private startLine(): void {
    const first = this.commands.findLastIndex(({ nextLine }) => nextLine <= this.at) + 1;
    for (const command of this.commands.slice(first)) command.nextLine = this.at;
    const end = this.text.indexOf('\n', this.at);
    this.shell = shellOf(this.text.slice(this.at, end < 0 ? undefined : end));
  }

  private readRedirection(): boolean {
    // `<name>` is a placeholder of a manual.
    const operator = this.take(/(<<<|<<-?|<(?![\w-]+>)|[\d&]?>>?)[ \t]*/y).trim();
    if (!operator) return false;
    const { command } = this;
    const word = this.shell.readWord(this);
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
}

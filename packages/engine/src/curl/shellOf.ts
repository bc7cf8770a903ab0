import { readCmdWord } from './readCmdWord';
import { readPosixWord } from './readPosixWord';
import { readPowerShellWord } from './readPowerShellWord';
import type { ShellReader } from './ShellReader';

export interface Shell {
  readWord(reader: ShellReader): string;
  /** Lets a command go on in the next line. Web pages and chats leave blanks behind it. */
  continuation: RegExp;
}

const posix: Shell = { readWord: readPosixWord, continuation: /\\[^\S\n]*(\n|$)/y };
const cmd: Shell = { readWord: readCmdWord, continuation: /\^[^\S\n]*(\n|$)/y };
const powerShell: Shell = { readWord: readPowerShellWord, continuation: /`[^\S\n]*(\n|$)/y };

/** What stands between single quotes on a Unix shell may look like anything. */
const literals = /\$'([^'\\]|\\.)*'|'[^']*'|(?<![^\s=$])'[^']*$/g;

/** The shell that a command was written for, by its first line. */
export function shellOf(line: string): Shell {
  if (/\\\s*$/.test(line)) return posix;
  const text = line.replace(literals, "''");
  const isForPowerShell =
    /\s(`|@["'])\s*$/.test(text) || /^[^`]*`"/.test(text) || /^\s*curl\.exe\s(.*\s)?'/.test(text);
  if (isForPowerShell) return powerShell;
  // On a Unix shell, `"$HOST""/path"` is one text out of two.
  const hasDoubledQuotes = /[^\s"=]""[^\s"$]/.test(text) && !/\$\w/.test(text);
  const isForCmd =
    hasDoubledQuotes || /\s\^"|\^\s*$/.test(text) || text.replace(/"[^"]*"/g, '').includes('^&');
  return isForCmd ? cmd : posix;
}

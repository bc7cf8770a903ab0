import { type CurlOption, takingValues } from './readCurlOptions';
import type { ShellCommand } from './splitShellCommands';

const quoted = (word: string) =>
  `$'${word.replace(/['\\]/g, '\\$&').replaceAll('\r', '\\r').replaceAll('\n', '\\n')}'`;

/** A command from which `splitShellCommands` and `readCurlOptions` read these options and this input again. */
export function writeCurlCommand(options: CurlOption[], input: ShellCommand['input']): string {
  const words = options.flatMap(({ name, written, value }) =>
    takingValues.has(name) ? [written, value] : [written],
  );
  const line = ['curl', ...words.map((word) => (/^-[\w-]+$/.test(word) ? word : quoted(word)))].join(' ');
  if (!input) return line;
  if ('file' in input) return `${line} < ${quoted(input.file)}`;
  // A here-string adds the line break that every here-document ends with.
  return input.text ? `${line} <<< ${quoted(input.text.replace(/\n$/, ''))}` : `${line} <<END\nEND`;
}

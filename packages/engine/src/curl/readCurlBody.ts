import { aroundReferences, fitsCell, splitAtFirst } from './fields';
import type { CurlOption } from './readCurlOptions';
import type { ShellCommand } from './splitShellCommands';

export interface FormPart {
  key: string;
  value: string;
  isFile: boolean;
}

export type CurlBody = { text: string } | { file: string } | { parts: FormPart[] };

/** Names, for the toast, something of the command that the blocks don't hold. */
export type LeaveOut = (what: string) => void;

type Input = ShellCommand['input'];

export const isData = ({ name }: CurlOption) => /^(data(-ascii|-binary|-raw|-urlencode)?|json)$/.test(name);
export const isForm = ({ name }: CurlOption) => name === 'form' || name === 'form-string';

/** A file, or for "-" what the shell hands to the command. */
export const sourceOf = (path: string, input: Input): Input => (path === '-' ? input : { file: path });

/** As curl encodes: all but letters, digits and `-._~`. */
export const percentEncode = (text: string): string =>
  aroundReferences(text, (piece) =>
    encodeURIComponent(piece).replace(
      /[!'()*]/g,
      (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
    ),
  );

function readPiece({ name, value }: CurlOption, input: Input): Input {
  if (name === 'data-urlencode') {
    const [key, content] = splitAtFirst(value, '=');
    if (content === undefined && value.includes('@')) return undefined;
    const text = percentEncode(content ?? value).replaceAll('%20', '+');
    return { text: key && content !== undefined ? `${key}=${text}` : text };
  }
  if (name === 'data-raw' || !value.startsWith('@')) return { text: value };
  const source = sourceOf(value.slice(1), input);
  return source && 'text' in source && dropsLineBreaks(name)
    ? { text: source.text.replace(/[\r\n]/g, '') }
    : source;
}

const dropsLineBreaks = (name: string) => name === 'data' || name === 'data-ascii';

/** The data options as one text. A file can be the body only where it is all of it. */
export function readData(options: CurlOption[], input: Input, takesFile: boolean, leaveOut: LeaveOut) {
  let text = '';
  for (const option of options) {
    const piece = readPiece(option, input);
    if (piece && 'text' in piece) text += (text && option.name !== 'json' ? '&' : '') + piece.text;
    else if (piece && takesFile && options.length === 1) {
      if (dropsLineBreaks(option.name)) leaveOut(`that ${option.written} drops the file's line breaks`);
      return piece;
    } else leaveOut(`${option.written} with a file or piped input`);
  }
  return { text };
}

/** `value`, `"value"` or `@file`, each with `;type=…` and the like behind it. */
const formValue = /^([@<]?)\s*(?:"((?:[^"\\]|\\.)*)"\s*(?=;|$)|([^;]*))(.*)$/s;

export function readFormParts(options: CurlOption[], leaveOut: LeaveOut): FormPart[] {
  return options.flatMap(({ name, written, value: field }) => {
    const [key, content] = splitAtFirst(field, '=');
    const [, mark, quoted, plain = content, settings] =
      (name === 'form' && formValue.exec(content ?? '')) || [];
    const value = quoted?.replace(/\\(["\\])/g, '$1') ?? (name === 'form' ? plain?.trim() : plain) ?? '';
    if (!key || content === undefined) leaveOut(`${written} without a name`);
    else if (mark === '<' || (mark === '@' && value === '-'))
      leaveOut(`the field "${key}", whose text comes from a file`);
    else {
      if (settings) leaveOut(`what follows ";" in the field "${key}"`);
      if (!fitsCell(value)) leaveOut(`blanks around or control characters in the field "${key}"`);
      return { key, value, isFile: mark === '@' };
    }
    return [];
  });
}

// A value that came from a response must never be filled in again: a server that answers `{{API_KEY}}`
// would get the key with the next request. Such a value goes into a request through `keepLiteral`, whose
// mark keeps its braces from reading as a reference. Whoever encodes, signs, shows or sends the finished
// text takes the marks out again with `readLiteral`.

// A noncharacter that Unicode keeps for use inside one program, so no real text holds it.
const mark = '\uFDD0';

/** `before` and `after` are the texts around the place where the value is put. */
export function keepLiteral(value: string, before = '', after = ''): string {
  const kept = value.replace(/\{(?=\{)/g, `{${mark}`);
  const start = before.endsWith('{') && value.startsWith('{') ? mark : '';
  const end = after.startsWith('{') && value.endsWith('{') ? mark : '';
  return start + kept + end;
}

export function readLiteral(text: string): string {
  return text.includes(mark) ? text.replaceAll(mark, '') : text;
}

import type { Entry } from './EntryList';

const LONGEST_LINE = 240;
const BYTES_A_LINE = 16;
const DIGITS = new TextEncoder().encode('0123456789abcdef');

/** Sixteen bytes a line, as the bytes of that text: joining strings would take seconds for a large message. */
export function hexadecimal(bytes: Uint8Array): Uint8Array {
  const text = new Uint8Array(bytes.length * 3);
  for (let index = 0; index < bytes.length; index++) {
    const byte = bytes[index] ?? 0;
    text[index * 3] = DIGITS[byte >> 4] ?? 0;
    text[index * 3 + 1] = DIGITS[byte & 15] ?? 0;
    text[index * 3 + 2] = (index + 1) % BYTES_A_LINE === 0 ? 0x0a : 0x20;
  }
  return text.subarray(0, -1);
}

/** JSON and errors that are written over several lines would show only a brace or a heading, so those are joined. */
export function firstLine({ kind, data }: Entry): string {
  if (typeof data !== 'string')
    return new TextDecoder().decode(hexadecimal(data.subarray(0, LONGEST_LINE / 3)));
  const start = data.slice(0, LONGEST_LINE).trimStart();
  return kind === 'error' || /^[{[]\s*\n/.test(start) ? start : start.replace(/\n.*/s, '');
}

export function clockTime(time: number): string {
  const date = new Date(time);
  const two = [date.getHours(), date.getMinutes(), date.getSeconds()].map((part) =>
    String(part).padStart(2, '0'),
  );
  return `${two.join(':')}.${String(date.getMilliseconds()).padStart(3, '0')}`;
}

import { stripVTControlCharacters } from 'node:util';

/** Texts from documents and servers may not steer the terminal, or turn what stands beside them around. */
export const plainText = (text: string): string =>
  stripVTControlCharacters(text).replace(/[^\P{Cc}\n\t]|\p{Bidi_Control}/gu, '');

/** What JSON would pass on as it is, but may write otherwise. */
const steering = /[\x7f-\x9f]|\p{Bidi_Control}/gu;

export const plainJson = (value: unknown): string =>
  JSON.stringify(value, null, 2).replace(
    steering,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

import { stripVTControlCharacters } from 'node:util';

/** Texts from documents and servers may not steer the terminal. */
export const plainText = (text: string): string =>
  stripVTControlCharacters(text).replace(/[^\P{Cc}\n\t]/gu, '');

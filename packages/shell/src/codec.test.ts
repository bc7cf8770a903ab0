/*
 * Round-trips texts that begin with a byte-order mark, and checks that the global TextDecoder
 * keeps its default.
 */
import { expect, test } from 'vitest';
import { decode, encode } from './codec';

test('a text arrives with its byte-order mark, however long it is', () => {
  const texts = [0, 10, 100, 100_000].map((length) => `\uFEFF${'ä'.repeat(length)}`);
  expect(decode(encode(texts))).toEqual(texts);
  expect(new TextDecoder().ignoreBOM).toBe(false);
});

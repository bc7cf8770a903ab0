import { expect, test } from 'vitest';
import { takeText } from './takeText';

test.each(['x', 'ü', '€', '😀', '\uFEFF'])(
  'a large text of %s is read whole from memory that shrinks',
  (character) => {
    const text = `${'a'.repeat(5)}${character.repeat(6_000_000)}`;
    const encoded = new TextEncoder().encode(text);
    const buffer = new ArrayBuffer(encoded.length, { maxByteLength: encoded.length });
    const bytes = new Uint8Array(buffer);
    bytes.set(encoded);
    // Compared as one value: a difference would print megabytes.
    expect(takeText(bytes) === text).toBe(true);
    expect(buffer.byteLength).toBe(0);
    expect(takeText(encoded) === text).toBe(true);
  },
);

/*
 * Checks that collecting a stream stops at the given size limit.
 */
import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { collectBytes } from './collectBytes';

test('a response without an end is given up before it takes all memory', async () => {
  // It never pushes null, so no end arrives.
  const endless = new Readable({
    read() {
      this.push('more');
    },
  });
  await expect(collectBytes(endless, () => {}, 100_000)).rejects.toThrow('larger than 0.1 MB');
});

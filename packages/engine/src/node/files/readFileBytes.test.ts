import { truncate } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { temporaryProject } from '../testing/temporaryProject';
import { readFileBytes, readTextSync } from './readFileBytes';

test('a file that is too large for memory is named, not read', async () => {
  const { path } = await temporaryProject({ large: '' });
  await truncate(path('large'), 1.5 * 1024 ** 3);
  const reason = `${path('large')} is too large to be read.`;
  await expect(readFileBytes(path('large'))).rejects.toThrow(reason);
  expect(() => readTextSync(path('large'))).toThrow(reason);
});

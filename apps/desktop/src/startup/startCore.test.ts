/*
 * Checks a started core from the page's side and against the contract. Both tests share one core.
 */
import { channels } from '@pelmor/contract';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCore, type TestCore } from '../testing/startTestCore';

let core: TestCore;
beforeAll(async () => {
  core = await startTestCore({ version: '1.2.3' });
});
afterAll(() => core.close());

test('the page reaches the core through the bridge', async () => {
  expect(await core.bridge.getVersion()).toBe('1.2.3');
  // The name points out of the themes' folder and must yield null.
  expect(await core.bridge.themes.load('../settings')).toBeNull();
});

test('every request of the contract has an answer', () => {
  const requests = Object.entries(channels).filter(([, { kind }]) => kind === 'request');
  // Compares names, not a count, so a failure lists the requests without a handler.
  expect(requests.map(([name]) => name).filter((name) => !core.shell.handlers.has(name))).toEqual([]);
});

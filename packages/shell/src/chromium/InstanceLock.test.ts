/*
 * Checks with two locks on one temporary folder that a launch goes to the running one, and that
 * the second lock takes over once the first has been released.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { InstanceLock, type Launch } from './InstanceLock';

test('a start hands over to a running instance, but takes the place of one that ends', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-lock-'));
  const taken: Launch[] = [];
  const running = new InstanceLock(folder, (launch) => taken.push(launch));
  const starting = new InstanceLock(folder, () => {});
  const launch = { argv: [], workingFolder: folder, data: { args: ['shop'] } };
  expect(await running.tryTake()).toBe(true);
  expect(await starting.take(launch)).toBe(false);

  // Refusing without end keeps the second take trying until the release; the launch must not
  // arrive twice.
  running.refuseFor(Number.POSITIVE_INFINITY);
  setTimeout(() => running.release(), 100);
  expect(await starting.take(launch)).toBe(true);
  expect(taken).toEqual([launch]);
  starting.release();
  await rm(folder, { recursive: true });
});

/*
 * Checks the activity headers against a fixed clock, and the install code against a digest
 * computed on its own.
 */
import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { buildActivityHeaders } from './activityHeaders';
import { installCodeOf } from './installCode';

// Today is 2026-07-31 in UTC. Counting from 2026-07-01 gives 30 days, which is no longer below 30,
// so the bucket is `lt180d`; 2026-02-01 gives exactly 180, so `gte180d`. A last activity in the
// future isn't sent.
it.each([
  [{ first_seen: '2026-01-01', last_active: '2026-07-31' }, []],
  [{ first_seen: '2026-07-31' }, ['day,ever', 'lt7d']],
  [{}, ['day', 'unknown']],
  [{ first_seen: '2026-07-02', last_active: '2026-07-30' }, ['day', 'lt30d', '2026-07-30']],
  [{ first_seen: '2026-07-01', last_active: '2026-08-05' }, ['day', 'lt180d']],
  [{ first_seen: '2026-02-01' }, ['day,ever', 'gte180d']],
  [{ first_seen: '2026-08-01' }, ['day,ever', 'unknown']],
])('the activity %j is told as %j', (activity, values) => {
  expect(Object.values(buildActivityHeaders(activity, new Date('2026-07-31T23:59Z')))).toEqual(values);
});

it('makes one install code of a machine id however it is written, and none without', async () => {
  const digest = createHash('sha256').update('pandor-brumolt-v1:ab12').digest('hex');
  expect([await installCodeOf(' AB12\n'), await installCodeOf('\n')]).toEqual([digest.slice(0, 32), '']);
});

/*
 * Feeds processLoads a faked clock and checks that a repeated question within a second gets the
 * earlier percentage.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { processLoads } from './processLoads';

test('a second window that asks a moment later gets the same load', async () => {
  const now = vi.spyOn(performance, 'now');
  onTestFinished(() => now.mockRestore());
  const loadAt = async (milliseconds: number, cpuTime: number) => {
    now.mockReturnValue(milliseconds);
    return (await processLoads([{ id: 1, type: 'renderer', cpuTime }])).at(-1)?.cpu;
  };
  // 0.2 s of work in 2 s is 10 %; 1 ms later that stays; then 0.4 s in 2 s is 20 %.
  expect(await loadAt(0, 1)).toBe(0);
  expect(await loadAt(2000, 1.2)).toBe(10);
  expect(await loadAt(2001, 1.21)).toBe(10);
  expect(await loadAt(4000, 1.6)).toBe(20);
});

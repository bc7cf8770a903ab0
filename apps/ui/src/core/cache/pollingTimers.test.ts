/*
 * Runs `pollingTimers` against fake timers and a page of its own, to show what becomes of
 * intervals that fall due without a user.
 */
import { expect, onTestFinished, test, vi } from 'vitest';

test('polls wait while the user is away, and those still wanted catch up once', async () => {
  vi.useFakeTimers();
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('requestIdleCallback', (task: () => void) => setTimeout(task));
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals());
  (await import('../helpers/userPresence')).followUserPresence();
  const { pollingTimers } = await import('./pollingTimers');
  const [kept, dropped] = [vi.fn(), vi.fn()];
  pollingTimers.setInterval(kept, 30_000);
  const id = pollingTimers.setInterval(dropped, 30_000);

  // The ticks at 30 and 60 seconds are both missed, yet the key press brings one call for them.
  // The interval itself runs on, so its next tick comes at 90 seconds.
  vi.advanceTimersByTime(88_000);
  expect(kept).not.toHaveBeenCalled();
  pollingTimers.clearInterval(id);
  page.dispatchEvent(new Event('keydown'));
  vi.advanceTimersByTime(1);
  expect(kept).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(2000);
  expect(kept).toHaveBeenCalledTimes(2);
  expect(dropped).not.toHaveBeenCalled();
});

/*
 * Checks with fake timers that followResponses keeps an old response readable while a new one is
 * awaited.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useResponseStore } from '../stores/responseStore';
import { followResponses } from './followResponses';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the old response shows until a new one has come, and the wait once it has lasted', () => {
  const { setResponse, setLoading } = useResponseStore.getState();
  const respond = (text: string) => setResponse('tab', { type: 'response-doc', attrs: { text } }, null);
  const { subscribe, getShown } = followResponses('tab');
  const shown = () => getShown().responses?.[0]?.responseDoc?.attrs?.text;
  const draw = vi.fn();
  const stop = subscribe(draw);
  respond('first');

  setLoading(true, 'tab');
  // Shorter than the delay after which a wait is shown, so nothing is drawn yet.
  vi.advanceTimersByTime(150);
  expect([shown(), getShown().isLoading]).toEqual(['first', false]);
  respond('second');
  // One draw for each response: the second cleared the timer of the wait before it fired.
  expect([shown(), draw.mock.calls.length]).toEqual(['second', 2]);

  setLoading(true, 'tab');
  // This time the wait outlasts the delay.
  vi.advanceTimersByTime(250);
  expect([shown(), getShown().isLoading]).toEqual(['second', true]);
  respond('third');
  expect([shown(), getShown().isLoading]).toEqual(['third', false]);
  stop();
});

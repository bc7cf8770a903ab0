/*
 * Checks, with a spy on sonner's `toast.error`, which repeated failures of one plugin reach the
 * user.
 */
import { toast } from 'sonner';
import { expect, it, vi } from 'vitest';
import { showPluginFailure } from './showPluginFailure';

it('tells each failure once, and again after the plugin has changed', () => {
  const error = vi.spyOn(toast, 'error');
  const plugin = { id: 'stamp', name: 'Stamp' };
  const show = (reason: string, revision?: number) => showPluginFailure({ ...plugin, revision }, reason);
  show('Out of ink');
  show('Failed to load blob:http://page/1');
  show('Out of ink');
  // Differs from the earlier one only in its blob address, which is new for each import, so it
  // counts as the same failure.
  show('Failed to load blob:http://page/2');
  show('Out of ink', 1);
  const reasons = error.mock.calls.map(([, options]) => options?.description);
  expect(reasons).toEqual(['Out of ink', 'Failed to load blob:http://page/1', 'Out of ink']);
  expect(toast.getHistory()).toHaveLength(2);
});

import { toast } from 'sonner';
import { expect, it } from 'vitest';
import { showPluginFailure } from './showPluginFailure';

it('tells each failure once, and again after the plugin has changed', () => {
  const plugin = { id: 'stamp', name: 'Stamp' };
  const show = (reason: string, revision?: number) => showPluginFailure({ ...plugin, revision }, reason);
  show('Out of ink');
  show('Failed to load blob:http://page/1');
  show('Out of ink');
  show('Failed to load blob:http://page/2');
  show('Out of ink', 1);
  const shown = toast.getHistory().map((one) => 'description' in one && one.description);
  expect(shown.sort()).toEqual(['Failed to load blob:http://page/1', 'Out of ink', 'Out of ink']);
});

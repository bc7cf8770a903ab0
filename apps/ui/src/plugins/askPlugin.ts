import { findPluginRecord, findThrower } from '../core/cache/findPlugin';
import { showPluginFailure } from './showPluginFailure';

/** What a function of a plugin answers; undefined when it throws, which must not take the window's own parts along. */
export function askPlugin<Answer>(what: string, ask: () => Answer): Answer | undefined {
  try {
    return ask();
  } catch (failure) {
    console.error(`[Plugins] ${what} failed:`, failure);
    const plugin = findPluginRecord(findThrower(failure) ?? '');
    const reason = `${what} doesn't work. ${failure}`;
    // One message for all that fails in it, and not during a render. One that was just removed is asked once more.
    if (plugin?.enabled) queueMicrotask(() => showPluginFailure(plugin, reason, 'failed', ''));
    return undefined;
  }
}

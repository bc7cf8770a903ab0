import { findPluginRecord } from '../core/cache/findPlugin';
import { showPluginFailure } from './showPluginFailure';
import { usePluginStore } from './usePluginStore';

/** For the `kind` of editors that a plugin's extensions were taken out of, since they failed there. */
export function reportDroppedExtensions(id: string, kind: string, reason: string): void {
  const text = `What it adds to ${kind}s is switched off until it is loaded again. ${reason}`;
  usePluginStore.getState().addPluginError(id, text, 'load');
  showPluginFailure(findPluginRecord(id) ?? { id, name: id }, text, `failed in a ${kind}`);
}

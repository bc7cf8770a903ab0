import type { PluginContext } from '@pelmor/sdk/ui';

/** For the views, which the editor makes. Set at each load, before anything is registered. */
export let context: PluginContext;

export function provideContext(given: PluginContext): void {
  context = given;
}

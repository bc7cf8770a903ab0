/*
 * Creates a plugin from its factory and ties its life to one `PluginScope`. The context joins the
 * member groups, which all record their registrations in that scope; `scope.end()` follows a
 * failed factory, a failed load and any unload.
 */
import { withPluginTimeout } from '@pelmor/engine';
import type { PluginContext, PluginFactory, PluginInstance } from '@pelmor/sdk/ui';
import { blockKit } from './blockKit/blockKit';
import { editorMembers } from './context/editorMembers';
import { type PluginOptions, PluginScope } from './context/PluginScope';
import { projectMembers } from './context/projectMembers';
import { requestMembers } from './context/requestMembers';
import { windowMembers } from './context/windowMembers';

export interface PluginHandle {
  onload(): Promise<void>;
  onunload(changed: string[]): Promise<void>;
}

function createContext(scope: PluginScope): PluginContext {
  const [window, project, editor, request] = [
    windowMembers(scope),
    projectMembers(scope),
    editorMembers(scope),
    requestMembers(scope),
  ];
  // Later spreads replace earlier keys, so the groups that several parts supply are merged again
  // below. Without that, `ui` would hold just the `hooks` and `components` of the request part.
  return {
    ...window,
    ...project,
    ...editor,
    ...request,
    blocks: blockKit(scope, editor),
    project: { ...project.project, ...editor.project },
    helpers: { ...window.helpers, ...editor.helpers, ...request.helpers },
    ui: {
      ...window.ui,
      ...editor.ui,
      ...request.ui,
      components: { ...window.ui.components, ...editor.ui.components, ...request.ui.components },
    },
  };
}

/** Calls the factory with a new context. Nothing stays registered after a failure or after `onunload`. */
export function createPlugin(factory: PluginFactory, id: string, options: PluginOptions = {}): PluginHandle {
  const scope = new PluginScope(id, options);
  const context = createContext(scope);
  let instance: PluginInstance;
  try {
    instance = factory(context);
  } catch (failure) {
    // The factory already had the context and may have registered things before it threw.
    scope.end();
    throw failure;
  }
  return {
    async onload() {
      try {
        await withPluginTimeout('load', instance.onload(context));
      } catch (failure) {
        scope.end();
        throw failure;
      }
    },
    async onunload(changed) {
      try {
        // `onunload` is optional. The scope ends even if it fails or runs out of time, and the
        // error still reaches the caller.
        await withPluginTimeout('unload', instance.onunload?.(changed));
      } finally {
        scope.end();
      }
    },
  };
}

import type { BlockKit } from './blockKit';
import type { EditorMembers } from './editorMembers';
import type { ProjectMembers } from './projectMembers';
import type { RequestMembers } from './requestMembers';
import type { WindowMembers } from './windowMembers';

/**
 * What the page part of a plugin receives. All that it registers is removed when the plugin is unloaded or fails to load.
 *
 * A member marked with a permission throws for a community plugin whose manifest doesn't list it. Permissions guard
 * this context and are no sandbox: every plugin's code runs in the page, and has the bridge and the user's rights.
 */
export type PluginContext = WindowMembers &
  ProjectMembers &
  EditorMembers &
  RequestMembers & {
    /** Ready-made parts for the blocks of a request, and their registration in one call. */
    blocks: BlockKit;
  };

/** Each of the two has ten seconds. */
export interface PluginInstance {
  onload(context: PluginContext): unknown;
  /** `changed` has the ids of the plugins that are other ones afterwards, or gone. All others are loaded again. */
  onunload?(changed: string[]): unknown;
}

/** The default export of a plugin's page part. It is called again at every reload of the plugins. */
export type PluginFactory = (context: PluginContext) => PluginInstance;

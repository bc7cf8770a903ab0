import type { EnvEdit, EnvEditsToSave } from '@pelmor/contract';
import { DEFAULT_PROFILE, nestedEnvKey } from '@pelmor/engine';
import { pathInside, readRuntimeVariables, sectionOf } from '@pelmor/engine/node';
import { messageOf } from '../log/appLogger';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { mergeIntoProject } from '../variables/runtimeVariables';
import { windowManager } from '../windows/windowManager';

/** The dotted name that an environment has after the edits. */
function renamed(name: string, edits: EnvEdit[]): string {
  for (const { from, to, children } of edits) {
    if (from === undefined || to === undefined) continue;
    if (name === from) return to;
    if (name.startsWith(`${from}.`)) return `${to}.${renamed(name.slice(from.length + 1), children)}`;
  }
  return name;
}

/** A window's active environment stays active under its new name, with what requests have captured in it. */
export async function followRenamedEnvironments(saved: EnvEditsToSave): Promise<void> {
  for (const { id, state } of windowManager.getAllWindows()) {
    for (const [root, project] of Object.entries(state?.directories ?? {})) {
      const { activeEnv, activeProfile } = project;
      const folder = pathInside(root, saved.projectPath);
      if (!activeEnv || folder === undefined) continue;
      if (!folder && (activeProfile || DEFAULT_PROFILE) !== saved.profile) continue;
      const prefix = folder && nestedEnvKey(folder.replaceAll('\\', '/'), saved.profile, '');
      if (!activeEnv.startsWith(prefix)) continue;
      const key = prefix + renamed(activeEnv.slice(prefix.length), saved.edits);
      if (key === activeEnv) continue;
      project.activeEnv = key;
      await windowManager.saveWindowState(id);
      const captured = sectionOf((await readRuntimeVariables(root)).sections, activeEnv);
      if (Object.keys(captured).length > 0)
        await mergeIntoProject(root, key, captured).catch((failure) =>
          windowEventBroadcaster.warn({
            title: `The captured variables of ${activeEnv} couldn't follow its new name`,
            description: messageOf(failure),
          }),
        );
    }
  }
}

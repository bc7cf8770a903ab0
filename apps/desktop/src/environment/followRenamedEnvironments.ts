import type { EnvEdit, EnvEditsToSave } from '@pelmor/contract';
import { DEFAULT_PROFILE, nestedEnvKey } from '@pelmor/engine';
import { pathInside, sectionPrefixOf } from '@pelmor/engine/node';
import { moveCaptured } from '../variables/runtimeVariables';
import { windowManager } from '../windows/windowManager';

/** The dotted name that an environment has after the edits; nothing when it is gone, also if another has its name now. */
function renamed(name: string, edits: EnvEdit[]): string | undefined {
  const isIn = (parent?: string) => parent !== undefined && `${name}.`.startsWith(`${parent}.`);
  const edit = edits.find(({ from }) => isIn(from));
  if (!edit) return edits.some(({ from, to }) => from !== to && isIn(to)) ? undefined : name;
  const { from = '', to, children } = edit;
  if (to === undefined || name === from) return to;
  const child = renamed(name.slice(from.length + 1), children);
  return child && `${to}.${child}`;
}

/** A window's active environment stays active under its new key, and all take along what requests have captured in them. */
export async function followRenamedEnvironments({
  projectPath,
  profile,
  edits,
}: EnvEditsToSave): Promise<void> {
  /** `prefix` begins the keys of the changed folder's environments. One without a new key is gone. */
  const keyAfter = (key: string, prefix: string): string | undefined => {
    if (!key.startsWith(prefix)) return key;
    const name = renamed(key.slice(prefix.length), edits);
    return name && prefix + name;
  };
  const projects = new Map<string, string>();
  for (const { id, state } of windowManager.getAllWindows()) {
    for (const [root, project] of Object.entries(state?.directories ?? {})) {
      const folder = pathInside(root, projectPath);
      if (folder === undefined) continue;
      const prefix = folder && nestedEnvKey(folder.replaceAll('\\', '/'), profile, '');
      projects.set(root, prefix || sectionPrefixOf(profile));
      const { activeEnv, activeProfile } = project;
      if (!activeEnv || (!folder && (activeProfile || DEFAULT_PROFILE) !== profile)) continue;
      const after = keyAfter(activeEnv, prefix);
      // A deleted one may come back, say with another branch.
      if (!after || after === activeEnv) continue;
      project.activeEnv = after;
      await windowManager.saveWindowState(id);
    }
  }
  for (const [root, prefix] of projects) await moveCaptured(root, (key) => keyAfter(key, prefix));
}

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

/** `prefix` begins the keys of the changed folder's environments. */
type KeyAfter = (key: string, prefix: string) => string;

/** A window's active environment stays active under its new key, and all keep what requests have captured in them. */
export async function followEnvironments(
  { projectPath, profile = DEFAULT_PROFILE }: Pick<EnvEditsToSave, 'projectPath'> & { profile?: string },
  keyAfter: KeyAfter,
): Promise<void> {
  const projects = new Map<string, (key: string) => string>();
  for (const { id, state } of windowManager.getAllWindows()) {
    for (const [root, project] of Object.entries(state?.directories ?? {})) {
      const folder = pathInside(root, projectPath);
      if (folder === undefined) continue;
      const prefix = folder && nestedEnvKey(folder.replaceAll('\\', '/'), profile, '');
      projects.set(root, (key) => keyAfter(key, prefix));
      const { activeEnv, activeProfile } = project;
      const isOther = folder === '' && (activeProfile || DEFAULT_PROFILE) !== profile;
      if (!activeEnv || isOther || keyAfter(activeEnv, prefix) === activeEnv) continue;
      project.activeEnv = keyAfter(activeEnv, prefix);
      await windowManager.saveWindowState(id);
    }
  }
  for (const [root, keyIn] of projects) await copyCaptured(root, keyIn);
}

export const followRenamedEnvironments = (saved: EnvEditsToSave): Promise<void> =>
  followEnvironments(saved, (key, prefix) =>
    key.startsWith(prefix) ? prefix + renamed(key.slice(prefix.length), saved.edits) : key,
  );

/** The old names keep theirs too: another profile may have an environment of that name. */
async function copyCaptured(root: string, keyAfter: (key: string) => string): Promise<void> {
  const { sections } = await readRuntimeVariables(root);
  for (const from of Object.keys(sections)) {
    const to = keyAfter(from);
    const captured = sectionOf(sections, from);
    if (to === from || Object.keys(captured).length === 0) continue;
    await mergeIntoProject(root, to, captured).catch((failure) =>
      windowEventBroadcaster.warn({
        title: `The captured variables of ${from} couldn't follow its new name`,
        description: messageOf(failure),
      }),
    );
  }
}

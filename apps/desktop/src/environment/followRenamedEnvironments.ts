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

type KeyAfter = (key: string) => string;

/** Gives an environment's key after the edits; nothing for a project that doesn't hold the edited folder. */
function keysAfter(root: string, { projectPath, profile, edits }: EnvEditsToSave): KeyAfter | undefined {
  const folder = pathInside(root, projectPath);
  if (folder === undefined) return undefined;
  const prefix = folder && nestedEnvKey(folder.replaceAll('\\', '/'), profile, '');
  return (key) => (key.startsWith(prefix) ? prefix + renamed(key.slice(prefix.length), edits) : key);
}

/** A window's active environment stays active under its new name, and all keep what requests have captured in them. */
export async function followRenamedEnvironments(saved: EnvEditsToSave): Promise<void> {
  const projects = new Map<string, KeyAfter>();
  for (const { id, state } of windowManager.getAllWindows()) {
    for (const [root, project] of Object.entries(state?.directories ?? {})) {
      const keyAfter = keysAfter(root, saved);
      if (!keyAfter) continue;
      projects.set(root, keyAfter);
      const { activeEnv, activeProfile } = project;
      const isOther =
        pathInside(root, saved.projectPath) === '' && (activeProfile || DEFAULT_PROFILE) !== saved.profile;
      if (!activeEnv || isOther || keyAfter(activeEnv) === activeEnv) continue;
      project.activeEnv = keyAfter(activeEnv);
      await windowManager.saveWindowState(id);
    }
  }
  for (const [root, keyAfter] of projects) await copyCaptured(root, keyAfter);
}

/** The old names keep theirs too: another profile may have an environment of that name. */
async function copyCaptured(root: string, keyAfter: KeyAfter): Promise<void> {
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

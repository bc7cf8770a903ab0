import { DEFAULT_PROFILE, PROFILE_NAME_PATTERN } from '@pelmor/engine';
import { createProfile, deleteProfile, renameProfile, sectionPrefixOf } from '@pelmor/engine/node';
import { moveCaptured } from '../variables/runtimeVariables';
import { windowManager } from '../windows/windowManager';

const isValid = (name: string) => PROFILE_NAME_PATTERN.test(name);

/** False for names that stand for the default profile, which is always there. */
function isOwnProfile(name: string): boolean {
  if (!name || name === DEFAULT_PROFILE) return false;
  if (!isValid(name)) throw new Error(`Invalid profile name: "${name}". Must match ${PROFILE_NAME_PATTERN}`);
  return true;
}

export async function addProfile(root: string, name: string): Promise<boolean> {
  if (!isOwnProfile(name)) return false;
  await createProfile(root, name);
  return true;
}

export async function removeProfile(root: string, name: string): Promise<void> {
  if (!isOwnProfile(name)) return;
  await deleteProfile(root, name);
  await moveSelection(root, name, undefined);
  await moveCaptured(root, (key) => (key.startsWith(sectionPrefixOf(name)) ? undefined : key));
}

export async function changeProfileName(root: string, oldName: string, newName: string): Promise<void> {
  if (!oldName || oldName === DEFAULT_PROFILE) return;
  if (!isValid(oldName) || !isValid(newName)) {
    throw new Error(`Invalid profile name. Must match ${PROFILE_NAME_PATTERN}`);
  }
  if (newName === DEFAULT_PROFILE) throw new Error(`Cannot rename to "${DEFAULT_PROFILE}"`);
  if (newName === oldName) return;
  await renameProfile(root, oldName, newName);
  await moveSelection(root, oldName, newName);
  const [before, after] = [sectionPrefixOf(oldName), sectionPrefixOf(newName)];
  await moveCaptured(root, (key) => {
    if (key.startsWith(before)) return after + key.slice(before.length);
    // Left by an earlier profile of that name.
    return key.startsWith(after) ? undefined : key;
  });
}

/** Other windows may show the same project with the same profile. */
async function moveSelection(root: string, from: string, to: string | undefined): Promise<void> {
  for (const { id, state } of windowManager.getAllWindows()) {
    const project = state?.directories[root];
    if (project?.activeProfile !== from) continue;
    if (to === undefined) delete project.activeProfile;
    else project.activeProfile = to;
    await windowManager.saveWindowState(id);
  }
}

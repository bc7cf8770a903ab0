import { basename, join } from 'node:path';
import { adoptDotenvFiles, profileFileNames } from '@pelmor/engine/node';
import { windowEventBroadcaster } from '../log/windowEventBroadcaster';
import { followEnvironments } from './followRenamedEnvironments';

/**
 * To be called before a profile gets its first environment, which would end the choice among the folder's `.env` files:
 * they become environments too, and the chosen one stays chosen. Gives their names by the files' paths.
 */
export async function keepDotenvFiles(
  root: string,
  folder: string,
  profile: string | undefined,
  chosen: string | null | undefined,
): Promise<Map<string, string>> {
  const names = await adoptDotenvFiles(root, folder, profile, chosen);
  if (names.size === 0) return names;
  await followEnvironments({ projectPath: folder, profile }, (key, prefix) => {
    const name = names.get(key);
    return name === undefined ? key : prefix + name;
  });
  const copied = [...names.keys()]
    .filter((path) => path !== join(root, '.env'))
    .map((path) => basename(path));
  if (copied.length === 0) return names;
  const [environments, their] = copied.length === 1 ? ['an environment', 'Its'] : ['environments', 'Their'];
  windowEventBroadcaster.warn({
    title: `${copied.join(', ')} became ${environments} of ${basename(folder)}`,
    description: `${their} values were copied into ${basename(profileFileNames(profile).privateFile)}, which git ignores. From now on, change them there.`,
    duration: 12_000,
  });
  return names;
}

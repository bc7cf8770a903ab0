import { serverAddresses } from '@pelmor/contract';
import { knownRegistryEntries } from './registryEntries';

/** What helps where a plugin is missing or has another version. */
export function howToInstall(id: string, version?: string): string {
  const entry = knownRegistryEntries().find((other) => other.id === id);
  const cameFromZip = entry?.type === 'community' && !entry.repo;
  if (entry?.repo || (serverAddresses().registry && !cameFromZip))
    return `Run: pelmor plugin install ${id}${version ? `@${version}` : ''}`;
  if (entry?.type === 'core') return 'It comes with Pelmor, so install another version of that.';
  return `Install its zip file${version ? ` of v${version}` : ''} in the window, in the Extensions view.`;
}

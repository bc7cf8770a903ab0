import { isRecord, type RegistryEntry } from '@pelmor/contract';

/** Ids and versions become names of files and folders, so they may not lead anywhere else. */
export function isPlainName(name: unknown): name is string {
  return typeof name === 'string' && /^[\w@+-][\w.@+-]*$/.test(name);
}

/** The document is a list of entries, or a record whose `plugins` holds core entries by id. */
export function readRegistryEntries(document: unknown): RegistryEntry[] {
  const entries = Array.isArray(document)
    ? document
    : Object.entries(isRecord(document) && isRecord(document.plugins) ? document.plugins : {}).map(
        ([id, entry]) => ({ ...(isRecord(entry) ? entry : {}), id, type: 'core' }),
      );
  return entries.filter((entry): entry is RegistryEntry => isRecord(entry) && isPlainName(entry.id));
}

/** `owner/name` of a repository that is written so or as its web address; undefined for anything else. */
export function repositoryPath(repo: unknown): string | undefined {
  const path = typeof repo === 'string' ? repo.trim().replace(/^https?:\/\/github\.com\/|\/$/g, '') : '';
  const names = path.split('/');
  return names.length === 2 && names.every(isPlainName) ? path : undefined;
}

import { lstatSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

const told = new Set<string>();

/**
 * Whether somebody else put this into a folder that everybody can write to, such as /tmp. What a document inherits can
 * run scripts, so it would run as whoever sends a request from a folder below.
 */
export function isPlanted(path: string, documentPath: string): boolean {
  const user = process.getuid?.();
  if (user === undefined || (statSync(dirname(path)).mode & 0o002) === 0) return false;
  if ([0, user, statSync(documentPath).uid].includes(lstatSync(path).uid)) return false;
  if (!told.has(path)) console.warn(`  ${path} belongs to another user, so it isn't used.`);
  told.add(path);
  return true;
}

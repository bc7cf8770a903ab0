import { queueForFile } from './fileQueue';
import { readForChange } from './readFileBytes';
import { refuseLinkOut } from './refuseLinkOut';
import { writeFileAtomic } from './writeFileAtomic';

interface ChangeOptions {
  /** For a file of a project, which is never written through a link. */
  project?: string;
  read?: (path: string) => Promise<string | null>;
  encoding?: BufferEncoding;
}

/**
 * Changes a text file that other programs write too, and tells whether it did. `change` gets null for a missing file,
 * and gives null to leave it. A file that can't be read is left alone.
 */
export function changeFile(
  path: string,
  change: (text: string | null) => string | null,
  { project, read = readForChange, encoding = 'utf8' }: ChangeOptions = {},
): Promise<boolean> {
  return queueForFile(path, async () => {
    let now = await read(path);
    for (;;) {
      const before = now;
      const after = change(before);
      if (after === null || after === before) return false;
      if (project) await refuseLinkOut(project, path);
      const beforeReplace = async () => {
        now = await read(path);
        if (now !== before) throw new Error(`${path} was changed meanwhile.`);
      };
      try {
        await writeFileAtomic(path, Buffer.from(after, encoding), { beforeReplace });
        return true;
      } catch (failure) {
        // What the user saved meanwhile gets the change instead.
        if (now === before) throw failure;
      }
    }
  });
}

/*
 * Reads a plugin out of a zip file and returns its parts under the same names as a downloaded
 * release. The entries are listed first, then the folder that holds the manifest is found, and
 * only the files that make up a plugin are read. The archive stays open between these steps and is
 * closed at the end, whether or not reading worked.
 */
import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { crc32 } from 'node:zlib';
import { requireRegularFile } from '@pelmor/engine/node';
import { type Entry, open, type ZipFile } from 'yauzl';
import { isCorePartName, type PluginPackage, parseManifest } from './downloadRelease';

function corrupted(cause: unknown): never {
  throw new Error('Failed to open zip file. The file may be corrupted.', { cause });
}

const listEntries = (path: string) =>
  new Promise<{ zip: ZipFile; entries: Map<string, Entry> }>((resolve, reject) => {
    // By default the reader closes the file after the last entry, but the contents are only read
    // after that.
    open(path, { autoClose: false }, (failure, zip) => {
      if (failure) return reject(failure);
      const entries = new Map<string, Entry>();
      zip.on('entry', (entry: Entry) => {
        // The archiver of macOS adds this folder, which would count as a second one.
        if (!entry.fileName.startsWith('__MACOSX/')) entries.set(entry.fileName, entry);
      });
      zip.on('end', () => resolve({ zip, entries }));
      // Nobody gets the archive when listing fails, so it has to be closed here.
      zip.on('error', (broken) => {
        zip.close();
        reject(broken);
      });
    });
  });

/** Empty for the root, else the one folder with its slash. */
function pluginFolderOf(names: string[]): string {
  if (names.includes('manifest.json')) return '';
  // `p/dist/x-main.js` gives `p/`, and a file at the root gives nothing.
  const folders = new Set(names.flatMap((name) => /^[^/]+\//.exec(name)?.[0] ?? []));
  const [folder] = folders;
  if (folder && folders.size === 1 && names.includes(`${folder}manifest.json`)) return folder;
  throw new Error('Zip must contain manifest.json at root level or inside a single folder');
}

/** Reads into memory only: no name from the archive ever becomes a path. */
export async function readPluginZip(path: string): Promise<PluginPackage & { id: string }> {
  await requireRegularFile(path);
  const { zip, entries } = await listEntries(path).catch(corrupted);
  const openEntry = promisify<Entry, NodeJS.ReadableStream>((entry, done) => zip.openReadStream(entry, done));
  // Undefined means that the archive has no such file. A damaged one throws, so it can't pass for
  // a missing part.
  async function read(name: string): Promise<Buffer | undefined> {
    const entry = entries.get(name);
    if (!entry) return undefined;
    const content = await openEntry(entry).then(buffer).catch(corrupted);
    // The reader checks sizes only, and a changed byte would run as code.
    return crc32(content) === entry.crc32 ? content : corrupted(`The checksum of ${name} differs`);
  }
  try {
    const names = [...entries.keys()];
    const folder = pluginFolderOf(names);
    const manifestFile = await read(`${folder}manifest.json`);
    const manifest = manifestFile && parseManifest(manifestFile);
    if (!manifest) throw new Error('manifest.json is not valid JSON');
    const { id, name, version } = manifest;
    // Fields of the wrong type are refused too: an `id` of 5 is neither empty nor text.
    if (!id || ![id, name, version].every((text) => text && typeof text === 'string'))
      throw new Error('manifest.json must contain id, name, and version fields');
    // The order of the arguments decides, not the order in the archive.
    const firstOf = (...files: string[]) =>
      files.map((file) => folder + file).find((other) => entries.has(other));
    const bundleName = firstOf(`${id}.js`, 'main.js');
    const main = bundleName && (await read(bundleName));
    if (!main) throw new Error(`${id}.js (or main.js) not found in zip`);
    // Looks through the whole archive. `main-process.js` is the name that an installed plugin's
    // folder uses, so a zipped copy of one works as well.
    const corePart = names.find(
      (other) => other !== bundleName && (isCorePartName(other) || other === `${folder}main-process.js`),
    );
    const content = corePart && (await read(corePart));
    const mainProcess = content ? { name: corePart, content } : undefined;
    const runnerPart = firstOf(`${id}-runner.js`, 'runner.js');
    const runner = runnerPart === undefined ? undefined : await read(runnerPart);
    return { id, manifest, manifestFile, main, mainProcess, runner, skill: await read(`${folder}skill.md`) };
  } finally {
    zip.close();
  }
}

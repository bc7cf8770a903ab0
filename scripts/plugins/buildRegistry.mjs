/*
 * Finds the plugins by their manifests and writes them, with their readmes, into one JSON
 * registry. The plugin build calls `buildRegistry` first, then bundles the entries that
 * `listPlugins` gives.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const plugins = new URL('../../plugins/', import.meta.url);
const registry = new URL('plugin-registry/extensions.json', plugins);

/**
 * `index.ts` wins over `index.tsx`; a plugin without the part gets undefined. `folder` must end
 * with a slash, or its last name would be lost from the URL.
 */
const entryOf = (folder, part) =>
  ['ts', 'tsx']
    .map((ending) => fileURLToPath(new URL(`src/${part}/index.${ending}`, folder)))
    .find(existsSync);

/** Our own plugins: each folder's manifest, and which parts it has. */
export function listPlugins() {
  // Plain files get a slash too, and drop out for want of a manifest. Lower priorities come first,
  // and a missing one counts as 100.
  return readdirSync(plugins)
    .map((name) => new URL(`${name}/`, plugins))
    .filter((folder) => existsSync(new URL('manifest.json', folder)))
    .map((folder) => ({
      folder: fileURLToPath(folder),
      manifest: JSON.parse(readFileSync(new URL('manifest.json', folder), 'utf8')),
      pageEntry: entryOf(folder, 'page'),
      coreEntry: entryOf(folder, 'core'),
      hasRunner: existsSync(new URL('src/runner/index.ts', folder)),
    }))
    .sort((left, right) => (left.manifest.priority ?? 100) - (right.manifest.priority ?? 100));
}

/** Writes the registry that ships with the application from the manifests, so that they can't disagree. */
export function buildRegistry() {
  // What follows the spread overrides the same keys of a manifest. Without a core entry,
  // `mainProcess` is left out rather than false.
  const entries = listPlugins().map(({ folder, manifest, hasRunner, coreEntry }) => ({
    ...manifest,
    readme: readFileSync(`${folder}README.md`, 'utf8'),
    type: 'core',
    bundled: true,
    ...(coreEntry && { mainProcess: true }),
    hasRunner,
  }));
  const text = `${JSON.stringify(entries, null, 2)}\n`;
  // An unchanged registry keeps its time of change. Writing it regardless would make it newer than
  // the outputs, and `build.mjs` would rebuild what takes `plugins` as a source.
  if (!existsSync(registry) || readFileSync(registry, 'utf8') !== text) writeFileSync(registry, text);
}

import { cpSync, existsSync, readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join, relative } from 'node:path';

const root = join(import.meta.dirname, '../..');
const readJson = (...path) => JSON.parse(readFileSync(join(...path), 'utf8'));

/** The folder that Node would take `name` from, for code in `from`. */
function findLibrary(name, from) {
  const folder = join(from, 'node_modules', name);
  if (existsSync(folder)) return folder;
  return from === root ? undefined : findLibrary(name, dirname(from));
}

/** Copies libraries with all that they need. Those for other systems aren't installed, and are passed over. */
export function copyLibraries(names, target) {
  const folders = new Set(names.flatMap((name) => findLibrary(name, root) ?? []));
  for (const folder of folders) {
    const { dependencies, optionalDependencies } = readJson(folder, 'package.json');
    for (const name of Object.keys({ ...dependencies, ...optionalDependencies })) {
      const found = findLibrary(name, folder);
      if (found) folders.add(found);
    }
    cpSync(folder, join(target, relative(root, folder)), {
      recursive: true,
      dereference: true,
      filter: (path) => basename(path) !== 'node_modules',
    });
  }
}

/** Tools of the build that leave code of their own in it. */
const BUNDLED_TOOLS = ['node_modules/tailwindcss', 'node_modules/vite', 'node_modules/rolldown'];

/** The licences of all libraries that the application is made from, as one text. */
export function libraryLicences() {
  return Object.entries(readJson(root, 'package-lock.json').packages)
    .filter(
      ([place, { dev, link }]) =>
        place.includes('node_modules/') && !link && (!dev || BUNDLED_TOOLS.includes(place)),
    )
    .map(([place]) => join(root, place))
    .filter(existsSync)
    .map((folder) => {
      const { name, version, license = 'see below' } = readJson(folder, 'package.json');
      const texts = readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isFile() && /^(licen[cs]e|copying|notice)/i.test(entry.name))
        .map((entry) => readFileSync(join(folder, entry.name), 'utf8').trim());
      return [`${name} ${version} (${license.type ?? license})`, ...texts].join('\n\n');
    })
    .join(`\n\n${'-'.repeat(80)}\n\n`);
}

// Packs the SDK for plugins outside this repository: `node packages/sdk/pack.mjs [folder]`. Here its exports are its
// sources, which import other packages of ours; the packed files carry what they need of those.
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const folder = import.meta.dirname;
const root = join(folder, '../..');
const readJson = (path) => JSON.parse(readFileSync(path, 'utf8'));

const entries = { index: './src/index', ui: './src/ui/index', node: './src/node/index' };

/** Gives the names that the code imports from elsewhere. */
async function bundleCode(output) {
  const imported = new Set();
  const onlyOurs = {
    name: 'only-ours',
    setup({ onResolve }) {
      onResolve({ filter: /^[^./]/ }, ({ path }) => {
        if (path.startsWith('@pelmor/')) return undefined;
        imported.add(path);
        return { path, external: true };
      });
    },
  };
  await build({
    entryPoints: entries,
    absWorkingDir: folder,
    outdir: output,
    bundle: true,
    splitting: true,
    format: 'esm',
    target: 'es2022',
    jsx: 'automatic',
    plugins: [onlyOurs],
  });
  return imported;
}

/** Copies the types with all that they need of our other packages, and gives the names that they import from elsewhere. */
function copyTypes(output) {
  const emitted = join(output, 'emitted');
  const compiler = join(root, 'node_modules/.bin/tsc');
  execFileSync(compiler, ['-p', 'tsconfig.declarations.json', '--outDir', emitted], {
    cwd: folder,
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  const imported = new Set();
  const copied = new Set();
  const emittedOf = (name) => {
    const source = fileURLToPath(import.meta.resolve(name));
    return join(emitted, relative(dirname(folder), source)).replace(/\.ts$/, '');
  };
  function copy(file) {
    if (copied.has(file)) return;
    copied.add(file);
    const text = readFileSync(file, 'utf8').replace(
      /(?<=\b(?:from |import\()(['"]))[^'"]+(?=\1)/g,
      (name) => {
        if (!/^(\.|@pelmor\/)/.test(name)) {
          imported.add(name);
          return name;
        }
        const path = name.startsWith('.') ? resolve(dirname(file), name) : emittedOf(name);
        const target = [`${path}.d.ts`, join(path, 'index.d.ts')].find(existsSync);
        copy(target);
        // With its ending, which some settings of the compiler ask for.
        return relative(dirname(file), target)
          .replace(/^(?!\.)/, './')
          .replace(/\.d\.ts$/, '.js');
      },
    );
    const place = join(output, 'types', relative(emitted, file));
    mkdirSync(dirname(place), { recursive: true });
    writeFileSync(place, text);
  }
  for (const entry of Object.values(entries)) copy(join(emitted, 'sdk', `${entry}.d.ts`));
  rmSync(emitted, { recursive: true });
  return imported;
}

/** The packages that the names belong to, and those with their types, in the versions that are installed here. */
function dependenciesOf(names) {
  const packages = [...names].map((name) => name.split('/', name.startsWith('@') ? 2 : 1).join('/'));
  const found = packages
    .flatMap((name) => [name, `@types/${name}`])
    .filter((name) => existsSync(join(root, 'node_modules', name)))
    .map((name) => [name, `^${readJson(join(root, 'node_modules', name, 'package.json')).version}`]);
  return Object.fromEntries(found.sort());
}

/** Gives the path of the packed file. */
async function packSdk(destination) {
  const stage = mkdtempSync(join(tmpdir(), 'pelmor-sdk-'));
  try {
    const imported = [...(await bundleCode(stage)), ...copyTypes(stage)];
    const { name, version, license, type, sideEffects } = readJson(join(folder, 'package.json'));
    const entry = (file) => ({
      types: `./${join('types/sdk', entries[file])}.d.ts`,
      default: `./${file}.js`,
    });
    const manifest = {
      ...{ name, version, license, type, sideEffects },
      description: 'Types and functions for plugins of Pelmor',
      exports: {
        '.': entry('index'),
        './ui': entry('ui'),
        './node': entry('node'),
        './sharedLibraries.json': './sharedLibraries.json',
      },
      dependencies: dependenciesOf(imported),
    };
    writeFileSync(join(stage, 'package.json'), JSON.stringify(manifest, null, 2));
    cpSync(join(folder, 'sharedLibraries.json'), join(stage, 'sharedLibraries.json'));
    cpSync(join(root, 'LICENSE'), join(stage, 'LICENSE'));
    // The guide lies beside its example there too.
    cpSync(join(root, 'docs/plugins.md'), join(stage, 'README.md'));
    cpSync(join(root, 'docs/example-plugin'), join(stage, 'example-plugin'), {
      recursive: true,
      filter: (path) => !['dist', 'node_modules'].includes(basename(path)),
    });
    const options = { cwd: stage, encoding: 'utf8' };
    const file = execFileSync('npm', ['pack', '--silent', '--pack-destination', destination], options).trim();
    return join(destination, file);
  } finally {
    rmSync(stage, { recursive: true });
  }
}

console.log(await packSdk(resolve(process.argv[2] ?? '.')));

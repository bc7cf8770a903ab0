// Builds the page bundles and core parts of our own plugins, and the snapshot that lists them.
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { build as bundle } from 'esbuild';
import { buildRegistry, listPlugins } from './buildRegistry.mjs';

const root = join(import.meta.dirname, '../..');
const sharedLibraries = JSON.parse(readFileSync(join(root, 'packages/sdk/sharedLibraries.json'), 'utf8'));

/** A second copy of one of these fails in ways that are hard to trace: their objects are told apart by identity. */
const SINGLE_COPY = /node_modules\/(react|react-dom|prosemirror-[\w-]+|@codemirror\/(state|view|language))\//;

/** Takes the libraries that the page shares from its module map. */
const fromModuleMap = {
  name: 'from-module-map',
  setup(build) {
    build.onResolve({ filter: /^[^./]/ }, ({ path, kind, namespace }) => {
      if (!Object.hasOwn(sharedLibraries, path)) return undefined;
      if (kind === 'dynamic-import')
        return { errors: [{ text: `Use ${path} in a module of your own, and take that with import().` }] };
      return { path, namespace: namespace === 'shared' ? 'map-entry' : 'shared' };
    });
    const entry = (path) => `window.__pelmor_shims__[${JSON.stringify(path)}]`;
    build.onLoad({ filter: /./, namespace: 'shared' }, ({ path }) => ({
      contents: `export * from '${path}'; export default ${entry(path)}.default ?? ${entry(path)};`,
    }));
    build.onLoad({ filter: /./, namespace: 'map-entry' }, ({ path }) => ({
      contents: `module.exports = ${entry(path)};`,
    }));
  },
};

const common = { bundle: true, minify: true, legalComments: 'none', write: false, logLevel: 'warning' };

/** An expression for the address of this code, unpacked. Every start reads a bundle, parses it and searches it. */
const unpacking = (code) => `new Response(
  new Blob([Uint8Array.from(atob('${gzipSync(code, { level: 9 }).toString('base64')}'), (letter) => letter.charCodeAt(0))])
    .stream().pipeThrough(new DecompressionStream('gzip')),
  { headers: { 'Content-Type': 'text/javascript' } },
).blob().then(URL.createObjectURL)`;

/** `import startWorker from './module?startWorker'`. */
const packedWorkers = {
  name: 'packed-workers',
  setup(build) {
    build.onResolve({ filter: /\?startWorker$/ }, ({ path, resolveDir }) => ({
      path: join(resolveDir, path.replace('?startWorker', '')),
      namespace: 'worker',
    }));
    build.onLoad({ filter: /./, namespace: 'worker' }, async ({ path }) => {
      const options = {
        entryPoints: [path],
        format: 'iife',
        target: 'chrome120',
        mainFields: ['browser', 'module', 'main'],
      };
      const { outputFiles } = await bundle({ ...common, ...options });
      return {
        contents: `let address;
          export default async () => new Worker(await (address ??= ${unpacking(outputFiles[0].contents)}));`,
      };
    });
  },
};

async function bundleForPage(options, ...plugins) {
  const { outputFiles, metafile } = await bundle({
    ...common,
    ...options,
    format: 'esm',
    target: 'chrome120',
    jsx: 'automatic',
    plugins: [fromModuleMap, ...plugins],
    metafile: true,
  });
  const copy = Object.keys(metafile.inputs).find((input) => SINGLE_COPY.test(input));
  if (copy)
    throw new Error(`A plugin would carry its own ${copy}. Import it by a name of sharedLibraries.json.`);
  return { text: outputFiles[0].text, metafile };
}

const loadingOf = (names) => `Promise.all(${JSON.stringify(names)}.map(window.__pelmor_load_shim__))`;

const librariesOf = ({ inputs }) => Object.keys(sharedLibraries).filter((name) => inputs[`shared:${name}`]);
const exportsOf = ({ outputs }) => Object.values(outputs)[0].exports;

/** Leaves out what isn't evaluated together with the module: its workers, and what it takes with `import()`. */
const withoutLaterParts = {
  name: 'without-later-parts',
  setup(build) {
    build.onResolve({ filter: /./ }, ({ path, kind }) =>
      kind === 'dynamic-import' || path.endsWith('?startWorker') ? { path, external: true } : undefined,
    );
  },
};

/** `import('./module')`: before the module is evaluated, the libraries that it shares with the page join the module map. */
const lateModules = {
  name: 'late-modules',
  setup(build) {
    build.onResolve({ filter: /^\./ }, async ({ path, kind, resolveDir }) => {
      if (kind !== 'dynamic-import') return undefined;
      const { path: file, errors } = await build.resolve(path, { resolveDir, kind: 'import-statement' });
      return { path: file, errors, namespace: 'late' };
    });
    build.onLoad({ filter: /./, namespace: 'late' }, async ({ path }) => {
      const { metafile } = await bundleForPage({ entryPoints: [path] }, withoutLaterParts);
      return {
        contents: `await ${loadingOf(librariesOf(metafile))};
          export const { ${exportsOf(metafile)} } = await import(${JSON.stringify(path)});`,
        resolveDir: dirname(path),
      };
    });
  },
};

/**
 * `import('./large.packed')`: a large library, bundled apart and unpacked at its first use. It has copies of its own of
 * all that it imports, except for the shared libraries.
 */
const packedModules = {
  name: 'packed-modules',
  setup(build) {
    build.onResolve({ filter: /\.packed$/ }, ({ path, resolveDir }) => ({
      path: join(resolveDir, path),
      namespace: 'packed',
    }));
    build.onLoad({ filter: /./, namespace: 'packed' }, async ({ path }) => {
      const { text, metafile } = await bundleForPage({ entryPoints: [path] });
      return {
        contents: `const [address] = await Promise.all([${unpacking(text)}, ${loadingOf(librariesOf(metafile))}]);
          export const { ${exportsOf(metafile)} } = await import(address);`,
      };
    });
  },
};

/** One file. What it imports with `import()` is in it too, but is evaluated only then. */
async function buildPageBundle({ pageEntry, manifest, folder }) {
  const stdin = {
    contents: `export { default } from ${JSON.stringify(pageEntry)};
      export const __pelmor_bundle_version__ = 2;
      export const __pelmor_manifest__ = ${JSON.stringify(manifest)};`,
    resolveDir: folder,
  };
  return (await bundleForPage({ stdin }, packedWorkers, packedModules, lateModules)).text;
}

async function buildCorePart({ coreEntry }) {
  const { outputFiles } = await bundle({
    ...common,
    entryPoints: [coreEntry],
    format: 'cjs',
    platform: 'node',
    target: 'node20.19',
    mainFields: ['module', 'main'],
  });
  return outputFiles[0].text;
}

/** A running application may read a file at any moment, so each is replaced whole. */
function replaceFiles(folder, files) {
  mkdirSync(folder, { recursive: true });
  for (const [name, text] of files) {
    writeFileSync(join(folder, `${name}.new`), text);
    renameSync(join(folder, `${name}.new`), join(folder, name));
  }
  for (const name of readdirSync(folder)) if (!files.has(name)) rmSync(join(folder, name));
}

export async function build(resources = join(root, 'apps/desktop')) {
  buildRegistry();
  const [pageFiles, coreFiles] = [new Map(), new Map()];
  await Promise.all(
    listPlugins().map(async (plugin) => {
      const { id } = plugin.manifest;
      if (plugin.pageEntry) pageFiles.set(`${id}.js`, await buildPageBundle(plugin));
      if (plugin.coreEntry) coreFiles.set(`${id}-main.cjs`, await buildCorePart(plugin));
      for (const name of ['src/skill.md', 'changelog.json']) {
        const path = join(plugin.folder, name);
        if (existsSync(path)) pageFiles.set(`${id}-${basename(name)}`, readFileSync(path));
      }
    }),
  );
  replaceFiles(join(resources, 'bundled-main-plugins'), coreFiles);
  replaceFiles(join(resources, 'bundled-plugins'), pageFiles);
}

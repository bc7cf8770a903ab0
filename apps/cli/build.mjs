import { execFile } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, parse } from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { build as rolldown } from 'rolldown';
import { defineBuildSettings } from '../../scripts/defineBuildSettings.mjs';
import { buildRegistry, listPlugins } from '../../scripts/plugins/buildRegistry.mjs';

const here = (path) => join(import.meta.dirname, path);

/** The argument parser loads `node:child_process` for commands that are programs of their own; we have none. */
const lateChildProcess = {
  name: 'late-child-process',
  transform: {
    filter: { id: /[\\/]commander[\\/]/ },
    handler: (code) =>
      code.replace(
        "require('node:child_process')",
        "{ spawn: (...values) => require('node:child_process').spawn(...values) }",
      ),
  },
};

const loaderApart = {
  name: 'loader-apart',
  resolveId: {
    filter: { id: /\/bundleLoader$/ },
    handler: () => ({ id: './bundleLoader.cjs', external: true }),
  },
};

/** CommonJS, for `loadBundle`. What only some runs need stays in files of its own, which are read when they are needed. */
const bundle = (source, file, output = {}) =>
  rolldown({
    input: source,
    platform: 'node',
    transform: { target: 'node20.19', define: defineBuildSettings },
    plugins: [loaderApart, lateChildProcess],
    logLevel: 'warn',
    // It is about the parts that install plugins, which no run loads.
    onLog: (level, log, report) => log.code === 'INEFFECTIVE_CHUNK_OPTIMIZATION' || report(level, log),
    output: {
      format: 'cjs',
      dir: dirname(file),
      entryFileNames: basename(file),
      chunkFileNames: `${parse(file).name}-[hash].cjs`,
      dynamicImportInCjs: false,
      minify: true,
      comments: false,
      ...output,
    },
  });

/** Builds the `pelmor` command and the runner parts of our own plugins. */
export async function build(output = here('dist')) {
  const runners = join(output, 'bundled-runners');
  rmSync(output, { recursive: true, force: true });
  mkdirSync(runners, { recursive: true });
  buildRegistry();

  const plugins = listPlugins();
  await Promise.all([
    bundle(here('src/main.ts'), join(output, 'program.cjs')),
    bundle(here('src/bundleLoader.ts'), join(output, 'bundleLoader.cjs'), { dynamicImportInCjs: true }),
    ...plugins
      .filter((plugin) => plugin.hasRunner)
      .map(({ manifest, folder }) =>
        bundle(join(folder, 'src/runner/index.ts'), join(runners, `${manifest.id}-runner.js`)),
      ),
  ]);
  const versions = Object.fromEntries(plugins.map(({ manifest }) => [manifest.id, manifest.version]));
  writeFileSync(join(runners, 'versions.json'), `${JSON.stringify(versions, null, 2)}\n`);
  writeFileSync(
    join(output, 'pelmor.cjs'),
    "require('./bundleLoader.cjs').loadBundle(__dirname + '/program.cjs');\n",
  );
  await promisify(execFile)(process.execPath, [here('warmUp.mjs'), output]);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build();

import { execFile } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import { build as bundle } from 'esbuild';
import { buildRegistry, listPlugins } from '../../plugins/plugin-registry/buildRegistry.mjs';
import { defineBuildSettings } from '../../scripts/defineBuildSettings.mjs';

const here = (path) => join(import.meta.dirname, path);

/** The argument parser loads `node:child_process` for commands that are programs of their own; we have none. */
const lateChildProcess = {
  name: 'late-child-process',
  setup(build) {
    build.onResolve({ filter: /^node:child_process$/ }, ({ path, importer }) =>
      /[\\/]commander[\\/]/.test(importer) ? { path, namespace: 'late-child-process' } : undefined,
    );
    build.onLoad({ filter: /./, namespace: 'late-child-process' }, () => ({
      contents: "exports.spawn = (...values) => process.getBuiltinModule('child_process').spawn(...values);",
    }));
  },
};

const loaderApart = {
  name: 'loader-apart',
  setup(build) {
    build.onResolve({ filter: /\/bundleLoader$/ }, () => ({ path: './bundleLoader.cjs', external: true }));
  },
};

/** One file for each bundle. What it imports late is neither parsed nor run before then: see `loadBundle`. */
export const options = {
  bundle: true,
  format: 'cjs',
  platform: 'node',
  target: 'node20.19',
  minify: true,
  legalComments: 'none',
  supported: { 'dynamic-import': false },
  define: { ...defineBuildSettings, 'import.meta.dirname': '__dirname' },
  plugins: [loaderApart, lateChildProcess],
  logLevel: 'warning',
};

/** Builds the `pelmor` command and the runner parts of our own plugins. */
export async function build(output = here('dist')) {
  const runners = join(output, 'bundled-runners');
  rmSync(output, { recursive: true, force: true });
  mkdirSync(runners, { recursive: true });
  buildRegistry();

  const plugins = listPlugins();
  await Promise.all([
    bundle({ ...options, entryPoints: [here('src/main.ts')], outfile: join(output, 'program.cjs') }),
    bundle({
      ...options,
      supported: {},
      entryPoints: [here('src/bundleLoader.ts')],
      outfile: join(output, 'bundleLoader.cjs'),
    }),
    ...plugins
      .filter((plugin) => plugin.hasRunner)
      .map(({ manifest, folder }) =>
        bundle({
          ...options,
          entryPoints: { [`${manifest.id}-runner`]: join(folder, 'src/runner/index.ts') },
          outdir: runners,
        }),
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

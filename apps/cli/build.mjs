import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build as bundle } from 'esbuild';
import { buildRegistry, listPlugins } from '../../plugins/plugin-registry/buildRegistry.mjs';
import { defineBuildSettings } from '../../scripts/defineBuildSettings.mjs';
import { lateImports } from '../../scripts/lateImports.mjs';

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

/**
 * The other commands are bundled apart. What they share with `pelmor run` would be cut into more files, and
 * every run would load libraries that only they use.
 */
const otherCommands = ['agent/agentCommand', 'mcp/serveProject', 'plugins/installPlugin'];
const leaveOutOtherCommands = {
  name: 'leave-out-other-commands',
  setup(build) {
    build.onResolve({ filter: new RegExp(`^\\./(${otherCommands.join('|')})$`) }, ({ path }) => ({
      path: `./${basename(path)}.mjs`,
      external: true,
    }));
  },
};

export const options = {
  bundle: true,
  format: 'esm',
  platform: 'node',
  target: 'node20.19',
  minify: true,
  // What only some runs need stays in files of its own, which are read when they are needed.
  splitting: true,
  legalComments: 'none',
  plugins: [lateImports, lateChildProcess],
  // Bundled CommonJS packages call `require` for the modules of Node itself. Importing `node:module` for it would
  // slow down every start.
  banner: {
    js: "const require=(n)=>process.getBuiltinModule(n)??process.getBuiltinModule('module').createRequire(import.meta.url)(n);",
  },
  logLevel: 'warning',
};

const bundleProgram = (output, name, source) =>
  bundle({
    ...options,
    entryPoints: { [name]: join(import.meta.dirname, `src/${source}.ts`) },
    outdir: output,
    outExtension: { '.js': '.mjs' },
    chunkNames: `${name}-[hash]`,
    plugins: [leaveOutOtherCommands, ...options.plugins],
    define: defineBuildSettings,
  });

/** Builds the `pelmor` command and the runner parts of our own plugins. */
export async function build(output = join(import.meta.dirname, 'dist')) {
  const runners = join(output, 'bundled-runners');
  rmSync(output, { recursive: true, force: true });
  mkdirSync(runners, { recursive: true });
  buildRegistry();

  const plugins = listPlugins();
  await Promise.all([
    bundleProgram(output, 'pelmor', 'main'),
    ...otherCommands.map((source) => bundleProgram(output, basename(source), source)),
    ...plugins
      .filter((plugin) => plugin.hasRunner)
      .map(({ manifest, folder }) =>
        bundle({
          ...options,
          entryPoints: { [`${manifest.id}-runner`]: join(folder, 'src/runner/index.ts') },
          outdir: runners,
          chunkNames: 'parts/[name]-[hash]',
        }),
      ),
  ]);
  const versions = Object.fromEntries(plugins.map(({ manifest }) => [manifest.id, manifest.version]));
  writeFileSync(join(runners, 'package.json'), '{ "type": "module" }\n');
  writeFileSync(join(runners, 'versions.json'), `${JSON.stringify(versions, null, 2)}\n`);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await build();

import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build as bundle } from 'esbuild';
import { defineBuildSettings } from '../../scripts/defineBuildSettings.mjs';
import { lateImports } from '../../scripts/lateImports.mjs';
import { removeOldParts } from '../../scripts/removeOldParts.mjs';

const here = (path) => fileURLToPath(new URL(path, import.meta.url));

/** What brings binaries of its own stays in node_modules. */
export const external = ['@napi-rs/keyring', '@lydell/node-pty', '@vscode/ripgrep', 'trash', 'fsevents'];

export async function build(output = here('dist')) {
  await bundle({
    entryPoints: { main: here('src/main.ts') },
    outdir: output,
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    // Code that is needed later is read later: the first window doesn't wait for it.
    splitting: true,
    chunkNames: 'chunks/[name]-[hash]',
    sourcemap: 'linked',
    external,
    define: defineBuildSettings,
    plugins: [lateImports],
    banner: {
      js: "import { createRequire as createRequireOfBundle } from 'node:module'; const require = createRequireOfBundle(import.meta.url);",
    },
    logLevel: 'warning',
  });
  removeOldParts(join(output, 'chunks'));
  // Git starts it for single documents.
  await bundle({
    entryPoints: { mergeProgram: here('src/git/mergeProgram.ts') },
    outdir: output,
    outExtension: { '.js': '.cjs' },
    bundle: true,
    minify: true,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    logLevel: 'warning',
  });
  // The page of the shell's own small windows.
  await bundle({
    entryPoints: { dialogWindow: here('../../packages/shell/src/page/dialogWindow.ts') },
    outdir: output,
    bundle: true,
    platform: 'browser',
    target: 'chrome120',
    format: 'esm',
    minify: true,
    logLevel: 'warning',
  });
}

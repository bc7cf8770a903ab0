// Builds what is older than its sources: `node scripts/build.mjs [--all]`.
import { existsSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join, relative } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Each part builds itself: its script exports `build()`. */
const parts = [
  {
    script: 'scripts/plugins/buildPlugins.mjs',
    output: 'apps/desktop/bundled-plugins/pelmor-request-blocks.js',
    sources: ['plugins', 'packages', 'scripts/plugins'],
  },
  {
    script: 'apps/desktop/build.mjs',
    output: 'apps/desktop/dist/main.js',
    sources: ['apps/desktop/src', 'packages'],
  },
  {
    script: 'apps/ui/build.mjs',
    output: 'apps/ui/dist/index.html',
    sources: ['apps/ui', 'packages', 'plugins', 'docs/guide.md'],
  },
  {
    script: 'apps/cli/build.mjs',
    output: 'apps/cli/dist/pelmor.cjs',
    sources: ['apps/cli', 'packages', 'plugins', 'scripts/plugins'],
  },
];

/**
 * Skipped at any depth. The page's own output lies below its source folder `apps/ui`, so without
 * this a file written after `index.html` would make that part look stale.
 */
const skipped = new Set(['node_modules', 'dist']);

/**
 * A folder counts only through the files in it, so an empty one gives 0. A path that doesn't exist
 * throws.
 */
function newest(path) {
  const found = statSync(path);
  if (!found.isDirectory()) return found.mtimeMs;
  return readdirSync(path)
    .filter((name) => !skipped.has(name) && !name.endsWith('.test.ts'))
    .reduce((latest, name) => Math.max(latest, newest(join(path, name))), 0);
}

/**
 * One output file stands for the whole part. Built at 1000, it is stale once a source is from
 * 1001, but not at an equal time. The lock file counts for every part, since it changes what is
 * bundled.
 */
function isStale({ output, sources }) {
  const built = join(root, output);
  if (!existsSync(built)) return true;
  const builtAt = statSync(built).mtimeMs;
  return [...sources, 'package-lock.json'].some((source) => newest(join(root, source)) > builtAt);
}

export const hasStaleParts = () => parts.some(isStale);

/**
 * Staleness is judged just before each part's turn, and the plugins come first: their build may
 * rewrite the registry below `plugins`, which then makes the page and the command stale in the
 * same run.
 */
export async function buildStale({ all = false } = {}) {
  for (const part of parts) {
    const script = join(root, part.script);
    if (!all && !isStale(part)) continue;
    const start = Date.now();
    const { build } = await import(pathToFileURL(script).href);
    try {
      await build();
    } catch (failure) {
      // What a failed build leaves behind must not pass for built the next time.
      rmSync(join(root, part.output), { force: true });
      throw failure;
    }
    console.log(`Built ${relative(root, join(root, part.output))} in ${Date.now() - start} ms`);
  }
}

// Holds only when node runs this script directly, so `start.mjs` can import `hasStaleParts`
// without building anything.
if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await buildStale({ all: process.argv.includes('--all') });
}

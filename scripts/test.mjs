// Sets up what is missing, builds what is stale, then types, lint and every test.
import { spawnSync } from 'node:child_process';
import { setUp } from './setup.mjs';

await setUp();
const { buildStale } = await import('./build.mjs');
await buildStale();

const run = (name, ...args) => {
  const { status } = spawnSync(name, args, { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
};
run('npm', 'run', '-s', 'types');
run('npm', 'run', '-s', 'lint');
run('node_modules/.bin/vitest', 'run');

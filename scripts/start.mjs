// Sets up what is missing, builds what is stale and starts the application: `npm start [-- paths]`.
// `npm run dev` takes the page from a server that reloads it, and starts the core again when it changes.
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { setUp } from './setup.mjs';

const isDevelopment = process.argv.includes('--dev');
const { platform, env, execPath } = process;
const buildScript = fileURLToPath(new URL('build.mjs', import.meta.url));

function fail(message) {
  console.error(message);
  process.exit(1);
}

if (platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY && !env.PELMOR_HEADLESS) {
  fail('Pelmor opens windows, and there is no display here: start it from a desktop session.');
}
try {
  await setUp();
} catch (failure) {
  fail(failure.message);
}

if (isDevelopment) {
  const { develop } = await import('./develop.mjs');
  await develop(process.argv.slice(2).filter((argument) => argument !== '--dev'));
} else {
  const { hasStaleParts } = await import('./build.mjs');
  // In a process of its own: the tools that build would stay in the application's memory.
  if (hasStaleParts() && spawnSync(execPath, [buildScript], { stdio: 'inherit' }).status !== 0) {
    fail('Pelmor could not be built.');
  }
  await import('../apps/desktop/dist/main.js');
}

// Sets up what is missing, builds what is stale and starts the application: `npm start [-- paths]`.
// `npm run dev` takes the page from a server that reloads it, and starts the core again when it changes.
import { setUp } from './setup.mjs';

const isDevelopment = process.argv.includes('--dev');
const { platform, env } = process;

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
  const { buildStale } = await import('./build.mjs');
  await buildStale();
  await import('../apps/desktop/dist/main.js');
}

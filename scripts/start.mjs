// Sets up what is missing, builds what is stale and starts the application: `npm start [-- paths]`.
// `npm run dev` takes the page from a server that reloads it, and starts the core again when it changes.
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { isAnswered, socketFor } from '../packages/shell/src/chromium/runningInstance.mjs';
import { userDataFolder } from '../packages/shell/src/userDataFolder.mjs';
import { hasStaleParts } from './build.mjs';
import { setUp } from './setup.mjs';

const isDevelopment = process.argv.includes('--dev');
const { platform, env, execPath } = process;
const buildScript = fileURLToPath(new URL('build.mjs', import.meta.url));
const application = new URL('../apps/desktop/dist/main.js', import.meta.url);

function fail(message) {
  console.error(message);
  process.exit(1);
}

if (platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY && !env.PELMOR_HEADLESS) {
  fail('Pelmor opens windows, and there is no display here: start it from a desktop session.');
}

const prepare = () => setUp().catch((failure) => fail(failure.message));

if (isDevelopment) {
  await prepare();
  const { develop } = await import('./develop.mjs');
  await develop(process.argv.slice(2).filter((argument) => argument !== '--dev'));
} else {
  if (existsSync(application) && (await isAnswered(socketFor(userDataFolder())))) {
    // It takes this start over, and goes on with the packages and the build that it began with.
    if (hasStaleParts())
      console.log('Pelmor is running. To use the new version, quit it and start it again.');
  } else {
    await prepare();
    // In a process of its own: the tools that build would stay in the application's memory.
    if (hasStaleParts() && spawnSync(execPath, [buildScript], { stdio: 'inherit' }).status !== 0) {
      fail('Pelmor could not be built.');
    }
  }
  await import(application.href);
}

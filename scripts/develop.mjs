import { spawn } from 'node:child_process';
import { watch } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { createServer } from 'vite';
import { build } from '../apps/desktop/build.mjs';
import { build as buildPlugins } from './plugins/buildPlugins.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** The page reloads by itself; the core is built and started again after a change to its sources. */
export async function develop(args) {
  const server = await createServer({ configFile: `${root}/apps/ui/vite.config.ts`, server: { port: 0 } });
  await server.listen();
  const pageServer = `http://127.0.0.1:${server.httpServer.address().port}`;

  let core;
  let restarts = false;
  const start = async () => {
    await Promise.all([build(), buildPlugins()]);
    core = spawn(process.execPath, ['--enable-source-maps', `${root}/apps/desktop/dist/main.js`, ...args], {
      stdio: 'inherit',
      env: { ...process.env, PELMOR_PAGE_SERVER: pageServer },
    });
    core.on('exit', (code) => {
      if (restarts) void start().catch(console.error);
      else process.exit(code ?? 1);
      restarts = false;
    });
  };
  await start();
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => core.kill(signal));
  // The page's server ends this process by itself when it is asked to end.
  process.on('exit', () => core.kill());

  let timer;
  let pluginTimer;
  const changed = (folder) => (_event, name) => {
    if (!name || /(^|\/)(node_modules|dist)\/|\.test\.ts$/.test(name)) return;
    if (/(^|\/)page\//.test(name)) {
      // The page part of a plugin is a built bundle, which the page's server doesn't know. The core sees the new one.
      if (folder !== 'plugins') return;
      clearTimeout(pluginTimer);
      pluginTimer = setTimeout(() => buildPlugins().catch(console.error), 300);
      return;
    }
    clearTimeout(timer);
    timer = setTimeout(() => {
      restarts = true;
      core.kill();
    }, 300);
  };
  for (const folder of ['apps/desktop/src', 'packages', 'plugins'])
    watch(`${root}/${folder}`, { recursive: true }, changed(folder));
}

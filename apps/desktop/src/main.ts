import { join } from 'node:path';
import { packagedVersion, SHIPPED_PLUGINS_PATH } from '@pelmor/contract/buildSettings';
import { createChromiumShell } from '@pelmor/shell/chromium';
import { version } from '../package.json';

// Beside this file's folder, whether it runs from `src` or from `dist`.
const application = join(import.meta.dirname, '..');

const shell = await createChromiumShell({
  version: packagedVersion ?? version,
  isPackaged: packagedVersion !== undefined,
  pageFolder: join(application, '../ui/dist'),
  dialogScript: join(application, 'dist/dialogWindow.js'),
  scripts: { path: SHIPPED_PLUGINS_PATH, folder: join(application, 'bundled-plugins') },
  resources: application,
}).catch((failure: Error) => {
  console.error(failure.message);
  process.exit(1);
});
// The browser starts while the rest of the core is read.
const { startCore } = await import('./startup/startCore');
const { reportFailure } = await import('./log/reportFailure');
// A terminal that was closed takes no more lines, and each report of that would be one more.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
// Without these, one failed action would end the process, and every window with its unsaved work.
process.on('unhandledRejection', reportFailure);
process.on('uncaughtException', reportFailure);
try {
  if (!(await startCore(shell))) shell.app.exit(0);
} catch (failure) {
  console.error(failure);
  shell.app.exit(1);
}

import { join } from 'node:path';
import { createChromiumShell } from '@pelmor/shell/chromium';
import { version } from '../package.json';
import { startCore } from './startup/startCore';

// Beside this file's folder, whether it runs from `src` or from `dist`.
const application = join(import.meta.dirname, '..');

const shell = createChromiumShell({
  version,
  isPackaged: false,
  pageFolder: join(application, '../ui/dist'),
  boxScript: join(application, 'dist/box.js'),
  resources: application,
});
if (!(await startCore(shell))) shell.app.exit(0);

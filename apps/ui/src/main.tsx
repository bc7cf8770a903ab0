import './styles/app.css';
import { connectToCore } from '@pelmor/shell/page';
import { warmUpFonts } from './core/boot/warmUpFonts';

// The window's code is read while the page's line to the core is opened.
const application = import('./core/boot/renderWindow');

connectToCore().then(
  async (connection) => (await application).renderWindow(connection),
  async (failure) => (await application).renderFailure(failure),
);
warmUpFonts();

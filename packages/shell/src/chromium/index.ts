export { type ChromiumShellOptions, createChromiumShell } from './createChromiumShell';

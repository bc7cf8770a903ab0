import { shell } from '../shell';

/** Our own servers read a colon between platform and processor; other hosts get the usual semicolon. */
export const userAgent = (separator: ':' | ';'): string =>
  `Pelmor/${shell.app.version} (${process.platform}${separator} ${process.arch})`;

import { createHash } from 'node:crypto';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { isSnap, lookForBrowser } from './findBrowser.mjs';

/** Where the application keeps what it knows of its user; `PELMOR_USER_DATA` names another place. */
export function userDataFolder(): string {
  const { PELMOR_USER_DATA, APPDATA, XDG_CONFIG_HOME } = process.env;
  if (PELMOR_USER_DATA) return PELMOR_USER_DATA;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Pelmor');
  if (process.platform === 'win32') return join(APPDATA || join(homedir(), 'AppData/Roaming'), 'Pelmor');
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'pelmor');
}

/** The browser's own folder, where the browser can reach it. */
export function profileFolder(userData: string): string {
  const browser = lookForBrowser();
  if (!browser || !isSnap(browser)) return join(userData, 'browser');
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 16);
  return join(homedir(), 'snap/chromium/common/pelmor', name);
}

import { homedir } from 'node:os';
import { join } from 'node:path';

/** Where the application keeps what it knows of its user; `PELMOR_USER_DATA` names another place. */
export function userDataFolder(): string {
  const { PELMOR_USER_DATA, APPDATA, XDG_CONFIG_HOME } = process.env;
  if (PELMOR_USER_DATA) return PELMOR_USER_DATA;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Pelmor');
  if (process.platform === 'win32') return join(APPDATA || join(homedir(), 'AppData/Roaming'), 'Pelmor');
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'pelmor');
}

// Plain JavaScript for `npm start`, and a file of its own for the command line, which loads it at every start.
import { homedir } from 'node:os';
import { join } from 'node:path';

export function userDataFolder() {
  const { PELMOR_USER_DATA, APPDATA, XDG_CONFIG_HOME } = process.env;
  if (PELMOR_USER_DATA) return PELMOR_USER_DATA;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Pelmor');
  if (process.platform === 'win32') return join(APPDATA || join(homedir(), 'AppData/Roaming'), 'Pelmor');
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'pelmor');
}

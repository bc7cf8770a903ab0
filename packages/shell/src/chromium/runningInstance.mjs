// Plain JavaScript: `npm start` asks before it builds anything.
import { createHash } from 'node:crypto';
import { mkdirSync, statSync } from 'node:fs';
import { createConnection } from 'node:net';
import { homedir, tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

export function userDataFolder() {
  const { PELMOR_USER_DATA, APPDATA, XDG_CONFIG_HOME } = process.env;
  if (PELMOR_USER_DATA) return PELMOR_USER_DATA;
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Pelmor');
  if (process.platform === 'win32') return join(APPDATA || join(homedir(), 'AppData/Roaming'), 'Pelmor');
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'pelmor');
}

/** Longer paths cannot name a socket. */
const LONGEST_NAME = 100;

export function socketFor(userData) {
  const hash = () => createHash('sha256').update(userData).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\pelmor-${userInfo().username}-${hash()}`;
  const beside = join(userData, 'instance.sock');
  if (beside.length <= LONGEST_NAME) return beside;
  const folder = join(tmpdir(), `pelmor-${process.getuid?.()}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (statSync(folder).uid !== process.getuid?.()) throw new Error(`${folder} belongs to another user.`);
  return join(folder, `${hash()}.sock`);
}

export function isAnswered(socketPath) {
  return new Promise((resolve) => {
    const socket = createConnection(socketPath);
    socket.on('connect', () => {
      socket.destroy();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}

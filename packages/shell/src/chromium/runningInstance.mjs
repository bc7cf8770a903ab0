// Plain JavaScript: `npm start` asks before it builds anything.
import { createHash } from 'node:crypto';
import { mkdirSync, statSync } from 'node:fs';
import { createConnection } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

/** Longer paths cannot name a socket. */
const LONGEST_NAME = 100;

/**
 * The same userData gives the same address, which is how a later start finds the first instance.
 * The hash stands in where the folder itself can't be part of the name.
 */
export function socketFor(userData) {
  const hash = () => createHash('sha256').update(userData).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\pelmor-${userInfo().username}-${hash()}`;
  const beside = join(userData, 'instance.sock');
  if (beside.length <= LONGEST_NAME) return beside;
  const folder = join(tmpdir(), `pelmor-${process.getuid?.()}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // A recursive mkdir accepts a folder that already exists, whoever made it, so its owner is
  // checked before a socket goes there.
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
    // A socket file left behind with nobody listening also ends here.
    socket.on('error', () => resolve(false));
  });
}

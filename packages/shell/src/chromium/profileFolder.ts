import { createHash } from 'node:crypto';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { isSnap, lookForBrowser } from './findBrowser.mjs';

/** The browser's own folder, where the browser can reach it. */
export function profileFolder(userData: string): string {
  const browser = lookForBrowser();
  if (!browser || !isSnap(browser)) return join(userData, 'browser');
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 16);
  return join(homedir(), 'snap/chromium/common/pelmor', name);
}

import { spawn } from 'node:child_process';
import { appLogger } from '../log/appLogger';
import { walkFiles } from './walkFiles';

const LISTING_TIMEOUT_MS = 15_000;
/** A `.gitignore` that is a pipe, or links to a device, holds up ripgrep for ever or fills the memory. */
const SILENCE_MS = 1000;

/** The files below a folder, found once and asked many times while somebody types. */
export interface PathListingSession {
  sessionId: string;
  rootDir: string;
  allPaths: string[];
  /** Resolves when there is enough to show before anything is typed. */
  firstBatchReady: Promise<void>;
  completion: Promise<void>;
  cancel(): void;
}

export function startPathListing(
  sessionId: string,
  rootDir: string,
  firstBatchSize: number,
): PathListingSession {
  const controller = new AbortController();
  const allPaths: string[] = [];
  let showFirst = () => {};
  const firstBatchReady = new Promise<void>((resolve) => {
    showFirst = resolve;
  });
  const add = (path: string) => {
    allPaths.push(path);
    if (allPaths.length === firstBatchSize) showFirst();
  };
  const cancel = () => {
    controller.abort();
    showFirst();
  };
  const timer = setTimeout(cancel, LISTING_TIMEOUT_MS);
  timer.unref();
  const completion = listFiles(rootDir, add, controller.signal).finally(() => {
    clearTimeout(timer);
    showFirst();
  });
  return { sessionId, rootDir, allPaths, firstBatchReady, completion, cancel };
}

async function listFiles(root: string, add: (path: string) => void, signal: AbortSignal): Promise<void> {
  const listed = new Set<string>();
  const list = (path: string) => {
    listed.add(path);
    add(path);
  };
  if (await listWithRipgrep(root, list, signal)) return;
  appLogger.info('filesystem', 'files:flatList — rg unavailable or failed, falling back to BFS scan', {
    root,
  });
  for await (const path of walkFiles(root)) {
    if (signal.aborted) return;
    if (!listed.has(path)) add(path);
  }
}

/**
 * False when it was stopped halfway or found nothing: ripgrep also follows rules of folders above, which may leave out
 * all of a project.
 */
async function listWithRipgrep(
  root: string,
  add: (path: string) => void,
  signal: AbortSignal,
): Promise<boolean> {
  // The package throws where it has no binary for the platform.
  const ripgrep = await import('@vscode/ripgrep').catch(() => null);
  if (!ripgrep) return false;
  return new Promise((resolve) => {
    const options = ['--no-config', '--files', '--null', '--no-require-git', '--no-messages'];
    const child = spawn(ripgrep.rgPath, [...options, '--', root], {
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
    });
    signal.addEventListener('abort', () => child.kill(), { once: true });
    const silence = setTimeout(() => child.kill(), SILENCE_MS);
    let found = 0;
    let unfinished = '';
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      silence.refresh();
      // Names may hold line ends.
      const paths = (unfinished + text).split('\0');
      unfinished = paths.pop() ?? '';
      if (signal.aborted) return;
      found += paths.length;
      paths.forEach(add);
    });
    child.on('error', () => {
      clearTimeout(silence);
      resolve(false);
    });
    child.on('close', (code) => {
      clearTimeout(silence);
      resolve(signal.aborted || (found > 0 && code !== null));
    });
  });
}

import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Bridge, createBridge, withScope } from '@pelmor/contract';
import { MemoryShell, type MemoryShellOptions, type MemoryWindow } from '@pelmor/shell/memory';

export interface TestCore {
  shell: MemoryShell;
  /** The first window, and what its page sees of the core. */
  window: MemoryWindow;
  bridge: Bridge;
  bridgeOf: (window: MemoryWindow) => Bridge;
  /** A temporary folder that holds `user-data`, `home` and whatever the test makes. */
  folder: string;
  /** Resolves with the payload of the next push on a channel. */
  next: (channel: string, window?: MemoryWindow) => Promise<unknown[]>;
  /** Ends the core; its folder stays for a next start when `keep` is set. */
  close: (options?: { keep?: boolean }) => Promise<void>;
}

/** Ends a core and starts the next on the same folder. */
export async function restartTestCore(
  core: TestCore,
  options: Partial<MemoryShellOptions> = {},
): Promise<TestCore> {
  await core.close({ keep: true });
  return startTestCore({ ...options, folder: core.folder });
}

/** The real core on a desktop without a display. Its services are single, so each start has modules of its own. */
export async function startTestCore({
  folder: given,
  ...options
}: Partial<MemoryShellOptions> & { folder?: string } = {}): Promise<TestCore> {
  const folder = given ?? (await mkdtemp(join(tmpdir(), 'pelmor-core-')));
  const paths = {
    userData: join(folder, 'user-data'),
    logs: join(folder, 'logs'),
    temp: join(folder, 'temp'),
    home: join(folder, 'home'),
    resources: join(import.meta.dirname, '../..'),
  };
  await Promise.all(Object.values(paths).map((path) => mkdir(path, { recursive: true })));
  if (process.env.VITEST) (await import('vitest')).vi.resetModules();
  const { startCore } = await import('../startup/startCore');
  const { windowManager } = await import('../windows/windowManager');
  const { writesSettled } = await import('@pelmor/engine/node');
  const shell = new MemoryShell({ paths, argv: ['node', 'main.js'], ...options });
  await startCore(shell);
  const window = shell.windows.all()[0];
  if (!window) throw new Error('The core opened no window');

  const bridgeOf = (of: MemoryWindow) =>
    createBridge(
      withScope(of.page.connection, () => {
        const open = windowManager.getAllWindows().find(({ window }) => window === of);
        return { project: open?.state?.activeDirectory || null };
      }),
    );
  return {
    shell,
    window,
    bridge: bridgeOf(window),
    bridgeOf,
    folder,
    next: (channel, from = window) =>
      new Promise((resolve) => {
        const listener = (...payload: never[]) => {
          from.page.connection.off(channel, listener);
          resolve(payload);
        };
        from.page.connection.on(channel, listener);
      }),
    close: async ({ keep = false } = {}) => {
      for (const open of shell.windows.all()) open.destroy();
      await writesSettled();
      // A last answer may still be written.
      if (!keep) await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

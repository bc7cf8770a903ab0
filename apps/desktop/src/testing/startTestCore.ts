import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Bridge, createBridge } from '@pelmor/contract';
import { MemoryShell, type MemoryShellOptions, type MemoryWindow } from '@pelmor/shell/memory';
import { startCore } from '../startup/startCore';
import { writesSettled } from '../storage/jsonFile';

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
  close: () => Promise<void>;
}

/** The real core on a desktop without a display: one a test file, since its services are single. */
export async function startTestCore(options: Partial<MemoryShellOptions> = {}): Promise<TestCore> {
  const folder = await mkdtemp(join(tmpdir(), 'pelmor-core-'));
  const paths = {
    userData: join(folder, 'user-data'),
    logs: join(folder, 'logs'),
    temp: join(folder, 'temp'),
    home: join(folder, 'home'),
    resources: join(import.meta.dirname, '../..'),
  };
  await Promise.all(Object.values(paths).map((path) => mkdir(path, { recursive: true })));
  const shell = new MemoryShell({ paths, argv: ['node', 'main.js'], ...options });
  await startCore(shell);
  const window = shell.windows.all()[0];
  if (!window) throw new Error('The core opened no window');

  const bridgeOf = ({ page }: MemoryWindow) => createBridge(page.connection);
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
    close: async () => {
      for (const open of shell.windows.all()) open.destroy();
      await writesSettled();
      await rm(folder, { recursive: true, force: true });
    },
  };
}

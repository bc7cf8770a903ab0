import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { Emitter } from '../emitter';
import { WORKBENCH_ORIGIN } from '../wire';
import { DevtoolsPipe, DevtoolsSession } from './DevtoolsPipe';
import { findBrowser } from './findBrowser.mjs';
import type { LastAppearance } from './LastAppearance';
import { resetBrowserZoom } from './resetBrowserZoom';

export interface BrowserOptions {
  /** The browser's own folder: its profile, and what the page stores. */
  profile: string;
  port: number;
  headless: boolean;
  /** Lets a test drive the very pages that the application opened. */
  debugPort: string | undefined;
  appearance: LastAppearance;
}

const CLOSES_IN = 3000;

const UNWANTED = [
  'AutofillServerCommunication',
  'MediaRouter',
  'OptimizationHints',
  'Translate',
  // A page that hangs would take the others with it.
  'ProcessPerSiteUpToMainFrameThreshold',
  // Processes that wait for tabs which an application window never opens.
  'PreloadTopChromeWebUI',
  'SpareRendererForSitePerProcess',
  'StorageServiceOutOfProcess',
  // Parses scripts as they arrive, and leaves the code that was compiled at earlier starts unused.
  'ScriptStreaming',
  // They gather statistics for the browser's maker, and keep an idle window busy with it.
  'EnableHangWatcher',
  'SegmentationPlatform',
];

interface BrowserEvents {
  /** The page of a window is there and can be spoken to. */
  attached: [windowId: number, session: DevtoolsSession];
  /** A page wants to show this address in a window of its own. */
  opensWindow: [url: string];
  /** Pages still open when the browser ended without being asked have lost it. */
  ended: [crashed: boolean];
}

const windowOf = (url: string): number =>
  url.startsWith(`${WORKBENCH_ORIGIN}/`) ? Number(new URL(url).searchParams.get('window')) : 0;

/** The first error that is no mere lack of a desktop's services. */
const reasonIn = (complaints: string): string =>
  complaints
    .split('\n')
    .filter((line) => line.includes(':ERROR:') && !line.includes('dbus'))
    .map((line) => line.replace(/^\[.*?\] /, ''))[0] ?? complaints.trim();

/** The one Chromium that draws all windows, started with the first. */
export class Browser extends Emitter<BrowserEvents> {
  private child: ChildProcess | null = null;
  private started: Promise<DevtoolsPipe> | null = null;
  private ending: Promise<void> = Promise.resolve();
  private asked = false;

  constructor(private readonly options: BrowserOptions) {
    super();
  }

  async processes(): Promise<Protocol.SystemInfo.ProcessInfo[]> {
    const pipe = await this.started?.catch(() => null);
    const found = await pipe?.send('SystemInfo.getProcessInfo').catch(() => null);
    return found?.processInfo ?? [];
  }

  /** Opens a window at its address; `attached` follows. */
  async open(path: string): Promise<void> {
    const url = WORKBENCH_ORIGIN + path;
    if (!this.started) await this.ending;
    // Another window may have started it meanwhile.
    if (!this.started) {
      this.started = this.launch(url);
      await this.started;
      return;
    }
    const pipe = await this.started;
    if (this.options.headless) await pipe.send('Target.createTarget', { url, newWindow: true });
    // A further start hands its window over to the running one and ends.
    else {
      const further = spawn(findBrowser(), [...this.profileArguments(), `--app=${url}`], { stdio: 'ignore' });
      await once(further, 'exit');
    }
  }

  /** Ends it without asking any page; the next window starts another. */
  async close(): Promise<void> {
    const started = this.started;
    if (started) {
      this.started = null;
      this.asked = true;
      const child = this.child;
      started.then((pipe) => pipe.send('Browser.close')).catch(() => {});
      const killing = setTimeout(() => child?.kill('SIGKILL'), CLOSES_IN);
      void this.ending.then(() => clearTimeout(killing));
    }
    await this.ending;
  }

  private profileArguments(): string[] {
    const isRoot = process.getuid?.() === 0;
    return [
      `--user-data-dir=${this.options.profile}`,
      // Without it every window shows a bar that warns of `--host-resolver-rules`.
      '--test-type',
      // Chromium refuses to run as root with its sandbox.
      ...(isRoot ? ['--no-sandbox'] : []),
    ];
  }

  private async launch(url: string): Promise<DevtoolsPipe> {
    const { port, headless, debugPort, appearance } = this.options;
    resetBrowserZoom(this.options.profile);
    const child = spawn(
      findBrowser(),
      [
        ...this.profileArguments(),
        '--remote-debugging-pipe',
        ...(debugPort === undefined ? [] : [`--remote-debugging-port=${debugPort}`]),
        ...(headless ? ['--headless'] : []),
        `--host-resolver-rules=MAP pelmor.localhost:80 127.0.0.1:${port}`,
        ...appearance.browserArguments,
        // Lets a page zoom itself by its viewport tag, see `followZoom`.
        '--blink-settings=viewportEnabled=true,viewportMetaEnabled=true',
        '--class=pelmor',
        '--no-first-run',
        '--no-default-browser-check',
        '--no-service-autorun',
        '--hide-crash-restore-bubble',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-default-apps',
        '--disable-extensions',
        '--disable-hang-monitor',
        '--disable-sync',
        `--disable-features=${UNWANTED.join()}`,
        // The first page waits for this process as it starts; within the browser it is at hand sooner.
        '--enable-features=NetworkServiceInProcess2',
        // The browser compacts an idle page twice, even for a few megabytes. `page/freeMemory.ts` does it for large ones.
        '--js-flags=--no-memory-reducer --expose-gc',
        // Nothing of ours is kept in the browser's password store, which would ask the user to unlock it.
        '--password-store=basic',
        '--use-mock-keychain',
        `--app=${url}`,
      ],
      {
        stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
        // Ctrl+C in a terminal is for the core, which asks about unsaved work first.
        detached: process.platform !== 'win32',
      },
    );
    this.child = child;
    this.asked = false;
    let complaints = '';
    child.stderr?.on('data', (text: Buffer) => {
      complaints = (complaints + text).slice(-2000);
    });
    this.ending = new Promise((resolve) => {
      const ended = (code: number | null) => {
        if (this.child === child) {
          this.child = null;
          this.started = null;
        }
        resolve();
        this.emit('ended', !this.asked && code !== 0);
      };
      child.once('exit', ended);
      child.once('error', () => ended(1));
    });

    const pipe = new DevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    const sessions = new Map<string, DevtoolsSession>();
    pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const id = windowOf(targetInfo.url);
      if (id) {
        const session = new DevtoolsSession(pipe, sessionId, targetInfo.targetId);
        sessions.set(sessionId, session);
        this.emit('attached', id, session);
      } else if (targetInfo.type === 'page') {
        void this.passOn(pipe, targetInfo.targetId).catch(() => {});
      }
    });
    pipe.on('Target.detachedFromTarget', ({ sessionId }) => {
      pipe.forget(sessionId);
      sessions.get(sessionId)?.end();
      sessions.delete(sessionId);
    });
    try {
      await pipe.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'page' }],
      });
    } catch {
      throw new Error(`The browser ${findBrowser()} could not start. ${reasonIn(complaints)}`.trimEnd());
    }
    return pipe;
  }

  /** A frame opened a page, whose address follows a moment later: it belongs in the user's own browser. */
  private async passOn(pipe: DevtoolsPipe, targetId: string): Promise<void> {
    for (let look = 0; look < 20; look += 1) {
      const { targetInfo } = await pipe.send('Target.getTargetInfo', { targetId });
      if (/^(https?|mailto):/.test(targetInfo.url)) {
        this.emit('opensWindow', targetInfo.url);
        break;
      }
      await wait(25);
    }
    await pipe.send('Target.closeTarget', { targetId });
  }
}

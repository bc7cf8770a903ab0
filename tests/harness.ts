import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, readlink, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Locator, type Page } from 'playwright-core';
import { type CommunityPlugin, communityPlugins } from './communityPlugins';
import { asNewcomer } from './package/asNewcomer';

const CORE = join(import.meta.dirname, '../apps/desktop/dist/main.js');
const START_LIMIT_MS = 20_000;
/** The toast for a user's first response would lie over the response panel. */
const HAS_SENT_BEFORE = `{
  const key = 'pelmor-getting-started';
  localStorage.setItem(key, '{"version":3,"state":{"done":{"send":true}}}');
  dispatchEvent(new StorageEvent('storage', { key }));
}`;

interface StartOptions {
  /** Starts the installed package, `asNewcomer`, with these further environment variables. */
  installed?: NodeJS.ProcessEnv;
  /** Path below the project folder to text; the window opens with that folder. */
  files?: Record<string, string>;
  /** Written as the user's settings before the first start. */
  settings?: Record<string, unknown>;
  /** Path below the user data folder to text. */
  userFiles?: Record<string, string>;
  /** As after installing: the Start tab shows and the tour begins. */
  isFirstRun?: boolean;
  /** The starter projects' server. Without it they reach none. */
  echoServer?: string;
  /** Installed plugins by id; a text is a page part alone. */
  plugins?: Record<string, CommunityPlugin | string>;
}

/** Waits until something is there. */
async function until<Value>(
  what: string,
  look: () => Promise<Value | null | undefined | false>,
): Promise<Value> {
  const end = Date.now() + START_LIMIT_MS;
  while (Date.now() < end) {
    const found = await look();
    if (found) return found;
    await wait(20);
  }
  throw new Error(`Waited in vain for ${what}`);
}

async function writeFiles(folder: string, files: Record<string, string> = {}): Promise<void> {
  for (const [name, text] of Object.entries(files)) {
    const path = join(folder, name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, text);
  }
}

function isRunning(processId: number): boolean {
  try {
    // A process whose parent was killed stays a zombie until the system reaps it, which may take seconds.
    if (process.platform === 'linux') return !/\) Z /.test(readFileSync(`/proc/${processId}/stat`, 'utf8'));
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}

const isWorkbench = (page: Page): boolean => page.url().startsWith('http://pelmor.localhost/');

/** The real application without a display, on folders of its own, and the hands and eyes of its user. */
export class Application {
  private core: ChildProcess | null = null;
  private browser: Browser | null = null;
  private output = '';
  /** A core that started itself is no child of this process. */
  private relaunchedCore = 0;
  private installed: StartOptions['installed'];

  private constructor(
    /** Holds all the rest. */
    readonly folder: string,
    readonly project: string | null,
    private readonly echoServer = 'http://echo.invalid',
  ) {}

  static async start({
    installed,
    files,
    settings,
    userFiles,
    plugins,
    isFirstRun,
    echoServer,
  }: StartOptions = {}): Promise<Application> {
    const folder = await mkdtemp(join(tmpdir(), 'pelmor-window-'));
    const project = files ? join(folder, 'project') : null;
    const application = new Application(folder, project, echoServer);
    application.installed = installed;
    await mkdir(application.home, { recursive: true });
    await mkdir(application.userData, { recursive: true });
    if (settings) await writeFile(join(application.userData, 'settings.json'), JSON.stringify(settings));
    if (!isFirstRun) await writeFile(join(application.userData, 'onboarding.json'), '{"onboarding":true}');
    await writeFiles(join(folder, 'project'), files);
    await writeFiles(application.userData, { ...(plugins && communityPlugins(plugins)), ...userFiles });
    await application.launch(project ? [project] : []);
    if (!isFirstRun) await application.page.evaluate(HAS_SENT_BEFORE);
    return application;
  }

  get userData(): string {
    return this.installed ? join(this.home, '.config/pelmor') : join(this.folder, 'user-data');
  }
  get home(): string {
    return join(this.folder, 'home');
  }

  get coreProcess(): number | undefined {
    return this.core?.pid;
  }

  /** The pages of all open windows. */
  get pages(): Page[] {
    return this.browser?.contexts().flatMap((context) => context.pages().filter(isWorkbench)) ?? [];
  }
  /** The page of the only window, or of the first. */
  get page(): Page {
    const [page] = this.pages;
    if (!page) throw new Error(`No window is open.\n${this.output}`);
    return page;
  }

  private spawn(paths: string[], cwd?: string): ChildProcess & { stdout: Readable; stderr: Readable } {
    if (this.installed) {
      const env = { PELMOR_HEADLESS: '1', PELMOR_DEBUG_PORT: '0', ...this.installed };
      return spawn('pelmor-desktop', paths, { ...asNewcomer(this, env), ...(cwd && { cwd }) });
    }
    return spawn(process.execPath, ['--enable-source-maps', CORE, ...paths], {
      cwd,
      env: {
        ...process.env,
        HOME: this.home,
        PELMOR_USER_DATA: this.userData,
        PELMOR_ECHO_URL: this.echoServer,
        PELMOR_HEADLESS: '1',
        PELMOR_DEBUG_PORT: '0',
        PELMOR_LOG: '1',
        PELMOR_HOLD: this.holdFile,
      },
    });
  }

  private get holdFile(): string {
    return join(this.folder, 'hold.json');
  }

  /** From now on, the core handles calls late: `{ 'git:': 2000 }` by the beginning of their channel. `{}` ends it. */
  async hold(milliseconds: Record<string, number>): Promise<void> {
    // Renamed into place: the core may read at any moment.
    await writeFile(`${this.holdFile}.new`, JSON.stringify(milliseconds));
    await rename(`${this.holdFile}.new`, this.holdFile);
  }

  private get portFile(): string {
    return join(this.userData, 'browser', 'DevToolsActivePort');
  }

  private async launch(paths: string[]): Promise<void> {
    await rm(this.portFile, { force: true });
    const core = this.spawn(paths);
    this.core = core;
    for (const stream of [core.stdout, core.stderr]) {
      stream.on('data', (text) => {
        this.output += text;
      });
    }
    await this.connect();
  }

  private async connect(): Promise<void> {
    const port = await until('the browser', async () => {
      if (this.core && this.core.exitCode !== null) throw new Error(`The application ended:\n${this.output}`);
      const text = await readFile(this.portFile, 'utf8').catch(() => '');
      return text.split('\n')[0];
    });
    this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    // Without a listener, every box would be answered at once, also the question whether a window may close.
    for (const context of this.browser.contexts()) context.on('dialog', () => {});
    await until('a window', async () => this.pages.length > 0);
    await this.page.waitForSelector('#main-editor');
  }

  /** Starts the application once more from another folder, as in a terminal; it hands over and ends. */
  async startAgain(workingFolder: string, ...paths: string[]): Promise<void> {
    await once(this.spawn(paths, workingFolder), 'exit');
  }

  /** Opens a file of the project, as from a terminal, and gives back its text on the page. */
  async open(name: string): Promise<Locator> {
    await once(this.spawn([join(this.project ?? '', name)]), 'exit');
    await this.page.getByRole('tab', { name: basename(name), exact: true, selected: true }).waitFor();
    const panel = this.page.getByRole('tabpanel', { name: basename(name), exact: true });
    const text = panel.getByRole('textbox').first();
    await text.waitFor();
    return text;
  }

  /** Chooses in the window's own menu: `chooseMenu('File', 'Close Project')`. */
  async chooseMenu(menu: string, item: string | RegExp): Promise<void> {
    await this.page.getByRole('button', { name: 'Menu', exact: true }).click();
    await this.page.getByRole('menuitem', { name: menu, exact: true }).click();
    await this.page.getByRole('menuitem', { name: item }).click();
  }

  /** Presses a button of the box that the application shows, in whichever window. */
  async answer(button: string): Promise<void> {
    const found = await until(`a box with "${button}"`, async () => {
      for (const page of this.pages) {
        const boxes = page.getByRole('dialog').or(page.getByRole('alertdialog'));
        const candidate = boxes.getByRole('button', { name: button, exact: true });
        if (await candidate.isVisible().catch(() => false)) return candidate;
      }
      return null;
    });
    await found.click();
  }

  /** Quits as the user does, and waits for the end. Unsaved work is asked about: answer first what holds it up. */
  async quit(): Promise<void> {
    const { core } = this;
    if (!core || core.exitCode !== null) return;
    await this.page.evaluate(() => void (globalThis as unknown as { bridge: PageBridge }).bridge.menuQuit());
    await until('the end of the application', async () => core.exitCode !== null);
    await this.browser?.close().catch(() => {});
  }

  /** Quits and starts again on the same folders, without paths. */
  async restart(): Promise<void> {
    await this.quit();
    // A browser may hang as it starts, and the test's next try would find no window to quit.
    await this.launch([]).catch(() => this.crash());
  }

  /** Stays with an application that `cause` makes restart by itself. Linux only. */
  async followRelaunch(cause: () => Promise<void>): Promise<void> {
    await rm(this.portFile);
    await cause();
    await until('the end of the application', async () => this.core?.exitCode !== null);
    await this.browser?.close().catch(() => {});
    this.core = null;
    try {
      await this.connect();
    } finally {
      const status = await readFile(`/proc/${await this.browserProcess()}/status`, 'utf8').catch(() => '');
      this.relaunchedCore = Number(/^PPid:\s*(\d+)/m.exec(status)?.[1]);
    }
  }

  /** Everything ends at once, as when the machine does, and is started again. */
  async crash(meanwhile: () => Promise<void> = async () => {}): Promise<void> {
    const browserId = await this.browserProcess();
    this.core?.kill('SIGKILL');
    if (browserId) process.kill(browserId, 'SIGKILL');
    await until('the end of the browser', async () => !isRunning(browserId));
    await this.browser?.close().catch(() => {});
    await meanwhile();
    await this.launch([]);
  }

  /** The browser's lock on its profile names its process. */
  private async browserProcess(): Promise<number> {
    const lock = join(this.userData, 'browser', 'SingletonLock');
    return Number((await readlink(lock).catch(() => '')).split('-').at(-1));
  }

  /** Ends everything, whatever state it is in. */
  async close(): Promise<void> {
    const core = this.core;
    const browserId = await this.browserProcess();
    if (core && core.exitCode === null && core.signalCode === null) {
      // Asked to end, it would first ask about unsaved work.
      core.kill('SIGKILL');
      await once(core, 'exit');
    }
    if (this.relaunchedCore > 1 && isRunning(this.relaunchedCore))
      process.kill(this.relaunchedCore, 'SIGKILL');
    await this.browser?.close().catch(() => {});
    // It still writes its profile after the last page is gone.
    if (browserId) await until('the end of the browser', async () => !isRunning(browserId)).catch(() => {});
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  }
}

interface PageBridge {
  menuQuit: () => Promise<void>;
}

import { spawn } from 'node:child_process';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { Emitter } from '../emitter';
import type { Release, ShellApp, ShellAppEvents } from '../index';
import { isHeldBack } from '../isHeldBack';
import { InstanceLock, type Launch } from './InstanceLock';
import type { WindowRegistry } from './WindowRegistry';

export interface AppOptions {
  version: string;
  isPackaged: boolean;
  /** Where shipped files lie. */
  resources: string;
}

/** Quitting that takes longer waits for an answer of the user, who may decide to go on. */
const DECIDED_IN = 5000;

const IN_A_ROW = 3000;

/** The package, too, is Node with a script. */
const script = process.argv.slice(1, 2);

export class ChromiumApp implements ShellApp {
  readonly name = 'Pelmor';
  readonly version: string;
  readonly isPackaged: boolean;
  readonly platform = process.platform as ShellApp['platform'];
  readonly arch = process.arch;
  readonly argv = process.argv;
  readonly paths: ShellApp['paths'];
  private readonly events = new Emitter<ShellAppEvents>();
  private readonly instance: InstanceLock;
  /** Launches that came before the core was there to open them. */
  private early: Launch[] | null = [];
  private relaunches = false;
  private ending = false;

  constructor(
    userData: string,
    options: AppOptions,
    private readonly windows: WindowRegistry,
  ) {
    this.version = options.version;
    this.isPackaged = options.isPackaged;
    this.paths = {
      userData,
      logs: join(userData, 'logs'),
      temp: tmpdir(),
      home: homedir(),
      resources: options.resources,
    };
    this.instance = new InstanceLock(userData, (launch) => {
      if (this.early) this.early.push(launch);
      else this.tellLaunch(launch);
    });
    windows.on('pageCreated', (page) => this.events.emit('pageCreated', page));
    windows.on('allWindowsClosed', () => this.ending || this.events.emit('allWindowsClosed'));
    this.followSignals();
    setImmediate(() => this.events.emit('ready'));
  }

  /** A terminal or the session's end asks first; whoever asks twice in a row means it. */
  private followSignals(): void {
    let askedAt = Number.NEGATIVE_INFINITY;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => {
        if (performance.now() - askedAt < IN_A_ROW) this.exit(1);
        askedAt = performance.now();
        this.quit();
      });
    }
  }

  on<Name extends keyof ShellAppEvents>(
    name: Name,
    listener: (...args: ShellAppEvents[Name]) => void,
  ): Release {
    // Later, so that listeners that are added right after this one hear them, too.
    if (name === 'secondLaunch') setImmediate(() => this.tellEarly());
    return this.events.on(name, listener);
  }

  private tellLaunch({ argv, workingFolder, data }: Launch): void {
    this.events.emit('secondLaunch', argv, workingFolder, data);
  }

  private tellEarly(): void {
    const launches = this.early ?? [];
    this.early = null;
    for (const launch of launches) this.tellLaunch(launch);
  }

  /** Whether this start will surely open windows: no other instance can take it over. */
  isFirst = (): Promise<boolean> => this.instance.tryTake();

  lock(data: unknown): Promise<boolean> {
    return this.instance.take({ argv: process.argv, workingFolder: process.cwd(), data });
  }

  quit(): void {
    if (this.ending) return;
    this.instance.refuseFor(DECIDED_IN);
    if (!isHeldBack((event) => this.events.emit('quitRequested', event))) void this.end();
  }

  private async end(): Promise<void> {
    this.ending = true;
    this.instance.refuseFor(Number.POSITIVE_INFINITY);
    const open = this.windows.all();
    await Promise.all(open.map((window) => window.follow()));
    for (const window of open) window.close();
    if (open.some((window) => !window.isDestroyed())) {
      this.ending = false;
      this.instance.refuseFor(0);
      return;
    }
    await this.windows.close();
    this.exit(Number(process.exitCode ?? 0));
  }

  relaunch(): void {
    this.relaunches = true;
  }

  /** The browser ends with its pipe, so none is left behind. */
  exit(code: number): void {
    this.instance.release();
    if (this.relaunches) {
      const options = process.argv.slice(2).filter((argument) => argument.startsWith('--'));
      const args = [...process.execArgv, ...script, ...options];
      spawn(process.execPath, args, { detached: true, stdio: 'ignore' }).unref();
    }
    process.exit(code);
  }

  bringToFront(): void {
    (this.windows.focused() ?? this.windows.all()[0])?.focus();
  }

  /** macOS takes it from the application's bundle, and Linux hands no links over. */
  registerProtocol(scheme: string): void {
    if (this.platform !== 'win32') return;
    const key = `HKCU\\Software\\Classes\\${scheme}`;
    const command = [process.execPath, ...script, '%1'];
    const set = (...args: string[]) =>
      spawn('reg', ['add', ...args, '/f'], { stdio: 'ignore' }).on('error', () => {});
    set(key, '/v', 'URL Protocol', '/d', '');
    set(`${key}\\shell\\open\\command`, '/ve', '/d', command.map((part) => `"${part}"`).join(' '));
  }

  metrics = () => this.windows.loads();
}

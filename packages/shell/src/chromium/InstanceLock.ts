import { chmodSync, mkdirSync, rmSync, statSync, unlinkSync } from 'node:fs';
import { createConnection, createServer, type Server } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { isAnswered, socketFor } from './runningInstance.mjs';

export interface Launch {
  argv: string[];
  workingFolder: string;
  data: unknown;
}

/** The running instance says this once it has taken a launch over. */
const TAKEN = 'taken';
const PATIENCE = 10_000;
const LOOK_AGAIN = 50;

/** Null for one that ended before it had said everything. */
function parseLaunch(text: string): Launch | null {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** One instance for a folder of user data: the first keeps it, every other hands its launch over and ends. */
export class InstanceLock {
  private readonly path: string;
  private server: Server | null = null;
  private refusesUntil = 0;

  constructor(
    userData: string,
    private readonly onLaunch: (launch: Launch) => void,
  ) {
    this.path = socketFor(userData);
  }

  /** Takes the lock where nobody has left one. */
  async tryTake(): Promise<boolean> {
    return this.server !== null || this.listen();
  }

  async take(launch: Launch): Promise<boolean> {
    const lastTry = Date.now() + PATIENCE;
    while (Date.now() < lastTry) {
      if (await this.tryTake()) return true;
      if (await this.handOver(launch)) return false;
      // Whoever held it was killed, or is just ending.
      await this.removeStale();
      await wait(LOOK_AGAIN);
    }
    throw new Error('Pelmor is already running, but does not answer.');
  }

  /** An instance that ends takes no launch over, which would be lost with it: the new one waits and takes its place. */
  refuseFor(duration: number): void {
    this.refusesUntil = Date.now() + duration;
  }

  release(): void {
    if (!this.server) return;
    this.server.close();
    this.server = null;
    if (process.platform !== 'win32') rmSync(this.path, { force: true });
  }

  private listen(): Promise<boolean> {
    return new Promise((resolve, reject) => {
      const server = createServer({ allowHalfOpen: true }, (socket) => {
        const received: Buffer[] = [];
        socket.on('data', (bytes) => received.push(bytes));
        socket.on('error', () => socket.destroy());
        socket.on('end', () => {
          const refuses = Date.now() < this.refusesUntil;
          const launch = refuses ? null : parseLaunch(Buffer.concat(received).toString());
          if (launch) this.onLaunch(launch);
          socket.end(launch ? TAKEN : '');
        });
      });
      server.once('error', (failure: NodeJS.ErrnoException) => {
        if (failure.code === 'EADDRINUSE') resolve(false);
        else reject(failure);
      });
      server.listen(this.path, () => {
        if (process.platform !== 'win32') chmodSync(this.path, 0o600);
        this.server = server;
        resolve(true);
      });
      server.unref();
    });
  }

  /** False when nobody is there any more. */
  private handOver(launch: Launch): Promise<boolean> {
    return new Promise((resolve, reject) => {
      const socket = createConnection(this.path);
      let answer = '';
      socket.setTimeout(PATIENCE, () => {
        socket.destroy();
        reject(new Error('Pelmor is already running, but does not answer.'));
      });
      socket.on('connect', () => socket.end(JSON.stringify(launch)));
      socket.on('data', (bytes) => {
        answer += bytes;
      });
      socket.on('close', () => resolve(answer === TAKEN));
      socket.on('error', () => resolve(false));
    });
  }

  /**
   * Only one of several starters may remove the socket of a dead instance, or it could remove the socket that
   * another has just put in its place.
   */
  private async removeStale(): Promise<void> {
    if (process.platform === 'win32') return;
    const turn = `${this.path}.turn`;
    try {
      mkdirSync(turn);
    } catch {
      const since = Date.now() - (statSync(turn, { throwIfNoEntry: false })?.mtimeMs ?? Date.now());
      if (since > PATIENCE) rmSync(turn, { recursive: true, force: true });
      return;
    }
    try {
      if (!(await isAnswered(this.path))) unlinkSync(this.path);
    } catch {
      // Already gone.
    } finally {
      rmSync(turn, { recursive: true, force: true });
    }
  }
}

import { type ChildProcess, spawn } from 'node:child_process';
import { maskUrlSecrets } from './maskUrlSecrets';

const AT_ONCE = 3;
/** Of what git reports, the end says why it failed. A server's messages are there too, and may have no end. */
const LONGEST_REPORT = 1024 * 1024;

/**
 * One environment for every run: messages that code can read, no question on a terminal that nobody sees, and
 * no repository other than the folder's own.
 */
function gitEnvironment(): NodeJS.ProcessEnv {
  const inherited = Object.entries(process.env).filter(
    ([name]) =>
      !/^GIT_(DIR|WORK_TREE|INDEX_FILE|OBJECT_DIRECTORY|COMMON_DIR|NAMESPACE|PREFIX|.*PATHSPECS)$/.test(name),
  );
  return {
    ...Object.fromEntries(inherited),
    LC_ALL: 'C',
    LANGUAGE: 'C',
    GIT_TERMINAL_PROMPT: '0',
    GIT_OPTIONAL_LOCKS: '0',
    GIT_LITERAL_PATHSPECS: '1',
  };
}

export class GitError extends Error {
  constructor(
    args: readonly string[],
    readonly exitCode: number | null,
    output: string,
  ) {
    super(
      maskUrlSecrets(output.trim()) ||
        `git ${args[0]} failed${exitCode === null ? '' : ` (code ${exitCode})`}`,
    );
    this.name = 'GitError';
  }
}

export interface GitOptions {
  input?: string | Uint8Array;
  /** A variable without a value is removed. */
  env?: NodeJS.ProcessEnv;
  /** Paths are patterns for this run, not names. Set it where hooks run: their own git commands inherit the choice. */
  pathPatterns?: boolean;
  /** Waits for a server: it takes none of the folder's three places, and has no terminal on which ssh could ask. */
  isRemote?: boolean;
  /** Takes none of the folder's three places. */
  isUnqueued?: boolean;
  /** Stops git when this many bytes have come, and gives back what there is. */
  atMost?: number;
  signal?: AbortSignal;
  onError?: (text: string) => void;
}

/** Refs and addresses come from users and servers; one that begins with "-" would be an option. */
export function checkedArgument(value: string): string {
  if (typeof value !== 'string' || !value || value.startsWith('-') || value.includes('\0')) {
    throw new Error(`"${value}" is no name that git can take.`);
  }
  return value;
}

interface Queue {
  running: number;
  waiting: (() => void)[];
}
const queues = new Map<string, Queue>();

async function inTurn<Result>(folder: string, run: () => Promise<Result>): Promise<Result> {
  const queue = queues.get(folder) ?? { running: 0, waiting: [] };
  queues.set(folder, queue);
  if (queue.running >= AT_ONCE) await new Promise<void>((resolve) => queue.waiting.push(resolve));
  else queue.running += 1;
  try {
    return await run();
  } finally {
    const next = queue.waiting.shift();
    if (next) next();
    else queue.running -= 1;
    if (queue.running === 0) queues.delete(folder);
  }
}

/** What git prints, as bytes; a failing run rejects with git's own words. */
export const gitBytes = (
  folder: string,
  args: readonly string[],
  options: GitOptions = {},
): Promise<Buffer> =>
  options.isRemote || options.isUnqueued
    ? start(folder, args, options)
    : inTurn(folder, () => start(folder, args, options));

export const git = async (folder: string, args: readonly string[], options?: GitOptions): Promise<string> =>
  (await gitBytes(folder, args, options)).toString('utf8');

/** Git talks to servers through programs of its own, which would outlive it and keep their connections. */
function stopGroup({ pid }: ChildProcess): void {
  try {
    if (pid) process.kill(process.platform === 'win32' ? pid : -pid);
  } catch {
    // It has ended by itself.
  }
}

const remoteRuns = new Set<ChildProcess>();
const stopRemoteRuns = () => remoteRuns.forEach(stopGroup);

function followRemoteRun(child: ChildProcess, signal?: AbortSignal): void {
  const stop = () => stopGroup(child);
  if (remoteRuns.size === 0) process.on('exit', stopRemoteRuns);
  remoteRuns.add(child);
  signal?.addEventListener('abort', stop);
  child.on('close', () => {
    signal?.removeEventListener('abort', stop);
    remoteRuns.delete(child);
    if (remoteRuns.size === 0) process.off('exit', stopRemoteRuns);
  });
}

function start(folder: string, args: readonly string[], options: GitOptions): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const env = { ...gitEnvironment(), ...options.env };
    if (options.pathPatterns) delete env.GIT_LITERAL_PATHSPECS;
    const detached = options.isRemote === true && process.platform !== 'win32';
    const child = spawn('git', args, {
      cwd: folder,
      env,
      signal: options.signal,
      detached,
      windowsHide: true,
    });
    if (options.isRemote) followRemoteRun(child, options.signal);
    const output: Buffer[] = [];
    let size = 0;
    let errors = '';
    child.stdout.on('data', (piece: Buffer) => {
      output.push(piece);
      size += piece.length;
      if (options.atMost !== undefined && size >= options.atMost) child.kill();
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      errors += text;
      if (errors.length > 2 * LONGEST_REPORT) errors = errors.slice(-LONGEST_REPORT);
      options.onError?.(text);
    });
    child.on('error', (failure: NodeJS.ErrnoException) => {
      if (failure.code === 'ENOENT' && failure.syscall?.startsWith('spawn'))
        reject(new GitError(args, null, `git can't be started. Is it installed, and does ${folder} exist?`));
      else if (options.signal?.reason?.name === 'TimeoutError')
        reject(new Error(`git did not answer in time in ${folder}, and was stopped.`));
      else reject(failure);
    });
    child.on('close', (code) => {
      const isEnough = options.atMost !== undefined && size >= options.atMost;
      if (code === 0 || isEnough) resolve(Buffer.concat(output));
      // A merge names its conflicts on standard output.
      else reject(new GitError(args, code, `${Buffer.concat(output).toString('utf8').trim()}\n${errors}`));
    });
    // Git may end before it has read everything.
    child.stdin.on('error', () => {});
    child.stdin.end(options.input);
  });
}

export const linesOf = (output: string): string[] => output.split('\n').filter(Boolean);

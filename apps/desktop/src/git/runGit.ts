import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { tmpdir } from 'node:os';
import { StringDecoder } from 'node:string_decoder';
import { setTimeout as wait } from 'node:timers/promises';
import { gitFolderOf } from './gitFolderOf';
import { maskUrlSecrets } from './maskUrlSecrets';
import { createNamelessFile, type NamelessFile } from './namelessFile';

const AT_ONCE = 3;
/** Of what git reports, the end says why it failed. A server's messages are there too, and may have no end. */
const LONGEST_REPORT = 1024 * 1024;
const LONGEST_FILE = 64 * LONGEST_REPORT;
const REPORTS_EVERY = 200;
/** Only there does a detached run have no window of its own, and can it be stopped with all that it has started. */
const HAS_GROUPS = process.platform !== 'win32';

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

/** Settings for one run stand before it. */
const commandOf = (args: readonly string[]): string | undefined =>
  args.find((arg, index) => !arg.startsWith('-') && args[index - 1] !== '-c');

export class GitError extends Error {
  constructor(
    args: readonly string[],
    readonly exitCode: number | null,
    output: string,
  ) {
    super(
      maskUrlSecrets(output.trim()) ||
        `git ${commandOf(args)} failed${exitCode === null ? '' : ` (code ${exitCode})`}`,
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
  /**
   * Git may be stopped halfway: the end of the core stops it too, as does a signal. Any other run finishes what it does,
   * whatever becomes of the core.
   */
  mayStop?: boolean;
  signal?: AbortSignal;
  /** Gets what git reports, as it comes. Only for runs that go on to their end. */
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
export function gitBytes(folder: string, args: readonly string[], options: GitOptions = {}): Promise<Buffer> {
  const run = () =>
    options.mayStop || options.signal
      ? runWhileNeeded(folder, args, options)
      : runToEnd(folder, args, options);
  return options.isRemote || options.isUnqueued ? run() : inTurn(folder, run);
}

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

function spawnGit(
  folder: string,
  args: readonly string[],
  options: GitOptions,
  more: SpawnOptions,
): ChildProcess {
  const env = { ...gitEnvironment(), ...options.env };
  if (options.pathPatterns) delete env.GIT_LITERAL_PATHSPECS;
  return spawn('git', args, { cwd: folder, env, windowsHide: true, ...more });
}

/** Git's exit code, when all of its output is there. */
const endOf = (child: ChildProcess, folder: string, args: readonly string[]): Promise<number | null> =>
  new Promise((resolve, reject) => {
    child.on('error', (failure: NodeJS.ErrnoException) => {
      const isMissing = failure.code === 'ENOENT' && failure.syscall?.startsWith('spawn');
      const reason = `git can't be started. Is it installed, and does ${folder} exist?`;
      reject(isMissing ? new GitError(args, null, reason) : failure);
    });
    child.on('close', resolve);
  });

/** A merge names its conflicts on standard output. */
const failureOf = (args: readonly string[], code: number | null, output: Buffer, errors: string): GitError =>
  new GitError(args, code, `${output.toString('utf8').trim()}\n${errors}`);

async function runWhileNeeded(folder: string, args: readonly string[], options: GitOptions): Promise<Buffer> {
  const { signal, atMost = Number.POSITIVE_INFINITY } = options;
  const detached = options.isRemote === true && HAS_GROUPS;
  const child = spawnGit(folder, args, options, { signal, detached, stdio: 'pipe' });
  if (options.isRemote) followRemoteRun(child, signal);
  const output: Buffer[] = [];
  let size = 0;
  let errors = '';
  child.stdout?.on('data', (piece: Buffer) => {
    output.push(piece);
    size += piece.length;
    if (size >= atMost) child.kill();
  });
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    errors += text;
    if (errors.length > 2 * LONGEST_REPORT) errors = errors.slice(-LONGEST_REPORT);
  });
  // Git may end before it has read everything.
  child.stdin?.on('error', () => {});
  child.stdin?.end(options.input);
  const code = await endOf(child, folder, args).catch((failure) => {
    if (signal?.reason?.name !== 'TimeoutError') throw failure;
    throw new Error(`git did not answer in time in ${folder}, and was stopped.`);
  });
  if (code !== 0 && size < atMost) throw failureOf(args, code, Buffer.concat(output), errors);
  return Buffer.concat(output);
}

/** Hands on what git has reported since the last call, and gives back the end of it all. */
function reportReader({ reader, writer }: NamelessFile, onError?: GitOptions['onError']) {
  const decoder = new StringDecoder('utf8');
  let report = '';
  let position = 0;
  return async (): Promise<string> => {
    const { size } = await reader.stat();
    position = Math.max(position, size - LONGEST_REPORT);
    if (size === position) return report;
    const { buffer, bytesRead } = await reader.read({ buffer: Buffer.alloc(size - position), position });
    position += bytesRead;
    const text = decoder.write(buffer.subarray(0, bytesRead));
    report = (report + text).slice(-LONGEST_REPORT);
    onError?.(text);
    if (size > LONGEST_FILE) {
      await writer.truncate();
      position = 0;
    }
    return report;
  };
}

/**
 * In the git folder, which needs room for any change. In a full temporary folder, git would fail at telling of what it has
 * done.
 */
const createFile = async (folder: string): Promise<NamelessFile> =>
  gitFolderOf(folder)
    .then(createNamelessFile)
    .catch(() => createNamelessFile(tmpdir()));

/**
 * Nothing here ends with the core: half of a list of paths would name others, and half of a merge would look like the
 * user's work.
 */
async function runToEnd(folder: string, args: readonly string[], options: GitOptions): Promise<Buffer> {
  const files = await Promise.all([createFile(folder), createFile(folder), createFile(folder)]);
  const [input, output, errors] = files;
  const readReport = reportReader(errors, options.onError);
  try {
    await input.writer.writeFile(options.input ?? '');
    const stdio = [input.reader.fd, output.writer.fd, errors.writer.fd];
    const ended = endOf(spawnGit(folder, args, options, { detached: HAS_GROUPS, stdio }), folder, args);
    const hasEnded = ended.then(() => true);
    while (!(await Promise.race([hasEnded, wait(REPORTS_EVERY, false, { ref: false })]))) await readReport();
    const [code, printed, report] = [await ended, await output.reader.readFile(), await readReport()];
    if (code !== 0) throw failureOf(args, code, printed, report);
    return printed;
  } finally {
    await Promise.all(files.map((file) => file.close()));
  }
}

export const linesOf = (output: string): string[] => output.split('\n').filter(Boolean);

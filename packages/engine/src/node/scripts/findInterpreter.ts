import { execFile } from 'node:child_process';
import { access, constants, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, isAbsolute, join } from 'node:path';
import { promisify } from 'node:util';

const LOOKUP_TIMEOUT_MS = 3000;
const isWindows = process.platform === 'win32';

/** A desktop program often starts without the folders in which people install their tools. */
export function augmentedPath(): string {
  const home = ['.nvm/current/bin', '.volta/bin', '.fnm/current/bin'].map((folder) =>
    join(homedir(), folder),
  );
  return [process.env.PATH ?? '', '/usr/local/bin', '/opt/homebrew/bin', '/usr/bin', ...home].join(delimiter);
}

/** A relative folder on the PATH would mean the project, whose own "node" must not be taken for the interpreter. */
const onPath = (path: string, name: string) =>
  path.split(delimiter).flatMap((folder) => (isAbsolute(folder) ? join(folder, name) : []));

async function firstProgram(paths: string[]): Promise<string | undefined> {
  for (const path of paths) {
    try {
      await access(path, constants.X_OK);
      if ((await stat(path)).isFile()) return path;
    } catch {
      // Not this one.
    }
  }
  return undefined;
}

let knownNode: string | undefined;
let knownPython: string | undefined;

/** The user's own Node.js, or else the one that this program runs on. */
export async function findNodeExecutable(): Promise<string> {
  const installed = isWindows
    ? ['C:\\Program Files\\nodejs\\node.exe', 'C:\\Program Files (x86)\\nodejs\\node.exe']
    : [join(homedir(), '.local/bin/node')];
  knownNode ??= await firstProgram([
    ...onPath(augmentedPath(), isWindows ? 'node.exe' : 'node'),
    ...installed,
  ]);
  return knownNode ?? process.execPath;
}

export async function findPythonExecutable(): Promise<string | undefined> {
  for (const name of ['python3', 'python'])
    knownPython ??= await (isWindows ? ifItRuns(name) : firstProgram(onPath(process.env.PATH ?? '', name)));
  return knownPython;
}

/** On Windows, python3 may only open a page to install it. */
const ifItRuns = (name: string) =>
  promisify(execFile)(name, ['--version'], { timeout: LOOKUP_TIMEOUT_MS }).then(
    () => name,
    () => undefined,
  );

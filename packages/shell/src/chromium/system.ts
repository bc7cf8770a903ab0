/*
 * Does the shell's work outside its windows by starting the desktop's own programs: opening
 * addresses, showing files and running a program as administrator. Trashing goes through a
 * library, and the clipboard through the function handed in. The helpers build on run, which
 * reports an exit code; open turns that code into success or an error for the user.
 */
import { spawn } from 'node:child_process';
import { lstat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ShellSystem } from '../index';

/** A program that still runs by then has opened what it was given. */
const OPENED_AFTER = 3000;

/**
 * Rejects only when the program can't be started; a failing program resolves with its code, and
 * one ended by a signal with 1. Detached and unreferenced, the child doesn't keep this process
 * alive.
 */
function run(program: string, args: string[]): Promise<number> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: process.platform !== 'win32' });
    child.on('error', reject);
    child.on('exit', (code) => resolve(code ?? 1));
    child.unref();
  });
}

/**
 * The timer resolves with 0, so a program still running after three seconds counts as success. A
 * failed start becomes 1 and gives the same error as a non-zero exit.
 */
async function open(program: string, args: string[], what: string): Promise<void> {
  const stillOpen = new Promise<number>((resolve) => {
    setTimeout(resolve, OPENED_AFTER, 0).unref();
  });
  const code = await Promise.race([run(program, args), stillOpen]).catch(() => 1);
  if (code !== 0) throw new Error(`This system has no program that opens ${what}.`);
}

const openers = {
  darwin: (target: string) => ['open', target],
  win32: (target: string) => ['rundll32', 'url.dll,FileProtocolHandler', target],
  linux: (target: string) => ['xdg-open', target],
};

function openWith(target: string, what: string): Promise<void> {
  const [program = '', ...args] = openers[process.platform as 'linux'](target);
  return open(program, args, what);
}

/** Asks the file manager through the desktop's own bus, which can also select the file. */
const showThroughBus = (path: string): Promise<number> =>
  run('dbus-send', [
    '--session',
    '--print-reply',
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
    'string:',
  ]);

export function createSystem(copy: (text: string) => void): ShellSystem {
  return {
    async openExternal(url) {
      // Any other address could start a program with arguments of a stranger's choice.
      if (!URL.canParse(url) || !/^(https?|mailto):$/.test(new URL(url).protocol)) {
        throw new Error(`${url} is no web or mail address.`);
      }
      await openWith(new URL(url).href, url);
    },
    async trashItem(path) {
      // Rejects for a path that doesn't exist. Unlike stat it doesn't follow links, so a link
      // whose target is gone can still be trashed.
      await lstat(path);
      const { default: trash } = await import('trash');
      // Without globbing, a name such as [a].txt means that very file and not a pattern.
      await trash(path, { glob: false });
    },
    showItemInFolder(path) {
      if (process.platform === 'darwin') void run('open', ['-R', path]).catch(() => {});
      else if (process.platform === 'win32') void run('explorer', ['/select,', path]).catch(() => {});
      else {
        // If the bus call can't start or exits with an error, the containing folder is opened
        // instead, without the file selected. The caller hears of no failure.
        void showThroughBus(path)
          .catch(() => 1)
          .then((code) => (code === 0 ? undefined : openWith(dirname(path), 'folders')))
          .catch(() => {});
      }
    },
    writeClipboardText: copy,
    // Resolves with the exit code of pkexec, so callers must check for non-zero themselves.
    runElevated(program, args) {
      if (process.platform !== 'linux') return Promise.reject(new Error('Only Linux needs this.'));
      return run('pkexec', [program, ...args]);
    },
  };
}

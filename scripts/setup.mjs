// Brings a fresh machine to where the application can be built and started. Plain Node: nothing is
// installed yet.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { findBrowser, lookForBrowser } from '../packages/shell/src/chromium/findBrowser.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * False when the program can't be started, fails or is ended by a signal, which leaves `status`
 * null. Windows needs the shell because npm is a `.cmd` file there.
 */
function run(program, ...args) {
  const { status, error } = spawnSync(program, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  return !error && status === 0;
}

const readPackages = (file) => JSON.parse(readFileSync(`${root}/${file}`, 'utf8')).packages;

/** Whether node_modules holds what the lock file names. */
function hasDependencies() {
  try {
    // npm's own record of what it installed. Without it the read throws, which counts as not
    // installed.
    const installed = readPackages('node_modules/.package-lock.json');
    // Places outside `node_modules`, such as the root, aren't compared. Optional packages may be
    // absent, since those for other systems aren't installed, and links need only be there.
    return Object.entries(readPackages('package-lock.json')).every(
      ([place, { version, optional, link }]) =>
        !place.includes('node_modules') ||
        optional ||
        (installed[place] && (link || installed[place].version === version)),
    );
  } catch {
    return false;
  }
}

/**
 * Does nothing where there is no apt, and ignores failures of `run`: `findBrowser` in `setUp` has
 * the last word.
 */
function installBrowser() {
  if (process.platform !== 'linux' || !existsSync('/usr/bin/apt-get')) return;
  // Matches the whole line, so a derivative with `ID_LIKE=ubuntu` gets `chromium`.
  const isUbuntu = /^ID=ubuntu$/m.test(readFileSync('/etc/os-release', 'utf8'));
  const name = isUbuntu ? 'chromium-browser' : 'chromium';
  const asRoot = process.getuid() === 0 ? [] : ['sudo'];
  console.log(`Installing ${name}, which draws the windows …`);
  // For root the program is `apt-get` itself; otherwise it is `sudo`, with `apt-get` as its first
  // argument.
  const [program, ...args] = [...asRoot, 'apt-get'];
  run(program, ...args, 'update');
  run(program, ...args, 'install', '-y', name);
}

export function requireRecentNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  // 20.18 is refused, while 20.19 and 21.0 pass.
  if (major < 20 || (major === 20 && minor < 19)) {
    throw new Error(`Pelmor needs Node 20.19 or newer; this is ${process.version}.`);
  }
}

export function installDependencies() {
  if (hasDependencies()) return;
  console.log('Installing the packages that Pelmor is built from …');
  if (!run('npm', 'ci', '--no-audit', '--no-fund', '--loglevel=error'))
    throw new Error('npm could not install the packages.');
}

/** Throws with a sentence that says what is missing and cannot be installed from here. */
export async function setUp() {
  // Comes first, so that an old Node is reported before npm installs anything with it.
  requireRecentNode();
  installDependencies();
  if (!lookForBrowser()) installBrowser();
  findBrowser();
}

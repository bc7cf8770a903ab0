// Plain JavaScript: the set-up asks before anything is installed or built.
import { accessSync, constants, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Ubuntu's chromium-browser only starts its snap, which reaches few folders: any other comes first. */
const NAMES = [
  'chromium',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium-browser',
];
const SNAP = '/snap/bin/chromium';

function usualPlaces() {
  const { HOME = '', PATH = '', PROGRAMFILES, LOCALAPPDATA } = process.env;
  if (process.platform === 'darwin') {
    return ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((name) =>
      ['/Applications', join(HOME, 'Applications')].map((folder) =>
        join(folder, `${name}.app`, 'Contents/MacOS', name),
      ),
    );
  }
  if (process.platform === 'win32') {
    const programs = [
      'Google/Chrome/Application/chrome',
      'Chromium/Application/chrome',
      'Microsoft/Edge/Application/msedge',
    ];
    // A variable that isn't set drops out first, as `join` would throw on undefined.
    return [PROGRAMFILES, process.env['PROGRAMFILES(X86)'], LOCALAPPDATA]
      .filter(Boolean)
      .flatMap((folder) => programs.map((program) => join(folder, `${program}.exe`)));
  }
  // Without the snap folders, a snap found on the PATH can't come before an ordinary browser; its
  // own path is tried last.
  const onPath = PATH.split(delimiter).filter((folder) => folder && !folder.startsWith('/snap/'));
  const folders = [...onPath, '/usr/bin', '/usr/local/bin'];
  // The name outranks the folder: chromium in /usr/local/bin wins over google-chrome in the first
  // folder of the PATH.
  return [
    ...NAMES.flatMap((name) => folders.map((folder) => join(folder, name))),
    '/opt/google/chrome/chrome',
    SNAP,
  ];
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    // A folder can pass the check for X_OK too, so it takes a look at the kind of file. A missing
    // path throws and counts as no program.
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/**
 * A wrong `PELMOR_BROWSER` throws instead of giving way to another browser, so null means that
 * none was named and none found.
 */
export function lookForBrowser() {
  const chosen = process.env.PELMOR_BROWSER;
  if (!chosen) return usualPlaces().find(isProgram) ?? null;
  if (isProgram(chosen)) return chosen;
  throw new Error(`PELMOR_BROWSER names ${chosen}, which is no program that can be run.`);
}

export function findBrowser() {
  const found = lookForBrowser();
  if (found) return found;
  throw new Error(
    'Pelmor draws its windows with Chromium, Google Chrome or Microsoft Edge, and found none. Install one, or set PELMOR_BROWSER to its path.',
  );
}

/**
 * The name chromium-browser alone proves nothing: /usr/bin/chromium-browser counts as a snap only
 * where /snap/bin/chromium can be run as well.
 */
export function isSnap(browser) {
  return browser === SNAP || (browser.endsWith('/chromium-browser') && isProgram(SNAP));
}

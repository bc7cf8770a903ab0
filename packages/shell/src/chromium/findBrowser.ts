/*
 * Finds the path of a Chromium-family browser for the shell to run. A non-empty PELMOR_BROWSER
 * decides alone: if it can't be run, the search throws instead of falling back. Otherwise
 * usualPlaces builds candidate paths for the platform, and the first that passes isProgram wins;
 * with none, an error tells the user what to install or set.
 */
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * Order is preference: the name is the outer loop below, so a chromium in the last folder still
 * beats a google-chrome in the first.
 */
const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
];

function usualPlaces(): string[] {
  if (process.platform === 'darwin') {
    const applications = ['/Applications', join(process.env.HOME ?? '', 'Applications')];
    const names = ['Google Chrome', 'Chromium', 'Microsoft Edge'];
    return applications.flatMap((folder) =>
      names.map((name) => join(folder, `${name}.app`, 'Contents/MacOS', name)),
    );
  }
  if (process.platform === 'win32') {
    const { PROGRAMFILES, LOCALAPPDATA } = process.env;
    const programs = ['Google/Chrome', 'Chromium', 'Microsoft/Edge'];
    return [PROGRAMFILES, process.env['PROGRAMFILES(X86)'], LOCALAPPDATA]
      .filter((folder) => folder !== undefined)
      .flatMap((folder) =>
        programs.map((program) =>
          join(folder, program, 'Application', program.endsWith('Edge') ? 'msedge.exe' : 'chrome.exe'),
        ),
      );
  }
  const onPath = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  // The fixed folders also cover a process started with a short or missing PATH.
  const folders = [...onPath, '/usr/bin', '/usr/local/bin', '/snap/bin'];
  return [
    ...NAMES.flatMap((name) => folders.map((folder) => join(folder, name))),
    '/opt/google/chrome/chrome',
  ];
}

/**
 * On Windows X_OK tests only that the path exists.
 */
function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The Chromium, Chrome or Edge of this machine; `PELMOR_BROWSER` names another one. */
export function findBrowser(): string {
  const chosen = process.env.PELMOR_BROWSER;
  if (chosen) {
    if (isProgram(chosen)) return chosen;
    throw new Error(`PELMOR_BROWSER names ${chosen}, which is no program that can be run.`);
  }
  const found = usualPlaces().find(isProgram);
  if (found) return found;
  throw new Error(
    'Pelmor draws its windows with Chromium, Chrome or Edge, and found none here. Install one, or set PELMOR_BROWSER to its path.',
  );
}

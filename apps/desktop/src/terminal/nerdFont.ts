/*
 * Downloads a font archive, unpacks its faces into a folder below the user data, and hands out
 * single faces as data URLs. An install builds everything in a staging folder, swaps it in by a
 * rename and then records it in the user settings. Lookups go by that setting, not by the disk.
 * Install and uninstall share one queue, and both turn a failure into a result object instead of
 * rejecting.
 */
import { createWriteStream } from 'node:fs';
import { mkdir, readFile, rename, rm } from 'node:fs/promises';
import { join, win32 } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { enqueue } from '@pelmor/contract';
import { pathExists } from '../disk/pathExists';
import { messageOf } from '../log/appLogger';
import { getUserSettings, updateUserSettings } from '../settings/userSettings';
import { shell } from '../shell';

export const NERD_FONT_ARCHIVE =
  'https://github.com/ryanoasis/nerd-fonts/releases/download/v3.2.1/JetBrainsMono.zip';
/**
 * This one face stands for a whole install: extraction fails without it, and its presence skips a
 * new download.
 */
const REGULAR_FACE = 'JetBrainsMonoNerdFont-Regular.ttf';
const MOST_REDIRECTS = 5;
const IDLE_TIMEOUT_MS = 30_000;

const fontsDir = (): string => join(shell.app.paths.userData, 'fonts');

async function downloadFollowingRedirects(
  address: URL,
  file: string,
  redirects = MOST_REDIRECTS,
): Promise<void> {
  const idle = new AbortController();
  // The limit is on silence, not on the whole download: a piece that arrives restarts the 30
  // seconds, so a slow but steady transfer goes on.
  const timer = setTimeout(() => idle.abort(new Error(`${address.host} does not answer.`)), IDLE_TIMEOUT_MS);
  try {
    // Redirects are followed by hand, so that their number and protocol can be checked below.
    const { status, headers, body } = await fetch(address, { redirect: 'manual', signal: idle.signal });
    if (status === 200 && body) {
      const watched = async function* () {
        for await (const piece of body) {
          timer.refresh();
          yield piece;
        }
      };
      // The `await` matters: without it the `finally` would clear the timer at once, and a stalled
      // body would hang.
      return await pipeline(watched, createWriteStream(file));
    }
    await body?.cancel();
    const location = status >= 300 && status < 400 && headers.get('location');
    if (!location) throw new Error(`${address.host} answered with status ${status}.`);
    // A relative location is resolved against the address that sent it.
    const next = new URL(location, address);
    // Five redirects are followed and the sixth throws. A change of protocol, such as from https
    // to http, throws as well.
    if (redirects === 0 || next.protocol !== address.protocol)
      throw new Error(`${address.host} redirects to nowhere usable.`);
    await downloadFollowingRedirects(next, file, redirects - 1);
  } finally {
    clearTimeout(timer);
  }
}

async function extractNerdFontFaces(archive: string, folder: string): Promise<void> {
  const zip = await (await import('yauzl')).openPromise(archive);
  for await (const entry of zip.eachEntry()) {
    // Cuts at both kinds of slash, so `in/x.ttf` lands directly in the folder, whatever path the
    // entry has.
    const name = win32.basename(entry.fileName);
    if (!/(Regular|Bold|Italic).*\.ttf$/.test(name)) continue;
    await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(join(folder, name)));
  }
  if (!(await pathExists(join(folder, REGULAR_FACE)))) throw new Error(`The archive lacks ${REGULAR_FACE}.`);
}

/** Extracts aside and then renames, so that half a font never counts as installed. */
async function install(address: string): Promise<void> {
  // It lies beside the real folder, so that the final step is a plain rename.
  const staged = `${fontsDir()}.installing`;
  const archive = join(staged, 'JetBrainsMono.zip');
  try {
    await rm(staged, { recursive: true, force: true });
    await mkdir(staged, { recursive: true });
    await downloadFollowingRedirects(new URL(address), archive);
    await extractNerdFontFaces(archive, staged);
    // The archive sits in the staging folder and would otherwise become part of the installed
    // fonts.
    await rm(archive);
    // A rename can't replace a folder that has files in it, so the old one goes first.
    await rm(fontsDir(), { recursive: true, force: true });
    await rename(staged, fontsDir());
  } finally {
    // After a successful rename there is nothing left here, and `force` lets that pass.
    await rm(staged, { recursive: true, force: true });
  }
}

/** One at a time: two windows may ask at once. */
const queued = <Result>(task: () => Promise<Result>) => enqueue('nerd font', task);

export const installNerdFont = (address: string) =>
  queued(async () => {
    const alreadyInstalled = await pathExists(join(fontsDir(), REGULAR_FACE));
    if (!alreadyInstalled) await install(address);
    // This also runs when the face was there already, which repairs a setting that had been lost.
    await updateUserSettings({ terminal: { nerd_font_installed: true } });
    return { success: true, alreadyInstalled };
  }).catch((failure) => ({ success: false, error: messageOf(failure.cause ?? failure) || 'Unknown error' }));

export const uninstallNerdFont = () =>
  queued(async () => {
    await rm(fontsDir(), { recursive: true, force: true });
    await updateUserSettings({ terminal: { nerd_font_installed: false, use_nerd_font: false } });
    return { success: true };
  }).catch((failure) => ({ success: false, error: messageOf(failure) }));

export const getFontsPath = (): string | null =>
  getUserSettings().terminal.nerd_font_installed ? fontsDir() : null;

export async function readFontAsDataUrl(fileName: string): Promise<string | null> {
  const folder = getFontsPath();
  // A name with either slash could lead out of the folder, so `../settings.json` gives null, as
  // does a file that can't be read.
  if (!folder || /[\\/]/.test(fileName)) return null;
  const bytes = await readFile(join(folder, fileName)).catch(() => null);
  return bytes && `data:font/truetype;charset=utf-8;base64,${bytes.toString('base64')}`;
}

/*
 * Copies the shipped themes into the user's theme folder and answers the theme channels from
 * there. The first copy starts at registration, and listing and loading wait for it. If it fails,
 * that is logged and both work with what the folder holds. A sync request repeats the copy and
 * reports its outcome to the caller.
 */
import { copyFile, mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type ThemeSummary, themeChannels } from '@pelmor/contract';
import { readFileBytes } from '@pelmor/engine/node';
import { checkedName } from '../disk/uniqueNames';
import { registerChannels } from '../ipc/registerChannels';
import { appLogger, messageOf } from '../log/appLogger';
import { shell } from '../shell';

const userThemes = () => join(shell.app.paths.userData, 'themes');

/**
 * A folder that can't be read counts as empty.
 */
const themeFiles = async (folder: string) =>
  (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.json'));

/** One theme that fails doesn't hold up the others. */
async function copyShippedThemes(): Promise<void> {
  const shipped = join(shell.app.paths.resources, 'themes');
  const names = await themeFiles(shipped);
  if (names.length === 0) throw new Error(`There are no themes in ${shipped}.`);
  await mkdir(userThemes(), { recursive: true });
  // copyFile overwrites, so a user's change to a theme with a shipped file name is lost, while
  // files with other names stay.
  const copies = await Promise.allSettled(
    names.map((name) => copyFile(join(shipped, name), join(userThemes(), name))),
  );
  const failed = copies.find((copy) => copy.status === 'rejected');
  if (failed) throw failed.reason;
}

/** A theme's id becomes a file name, so it must be a plain one. */
async function readTheme(name: string): Promise<Record<string, unknown> | null> {
  try {
    const theme = JSON.parse(String(await readFileBytes(join(userThemes(), checkedName(`${name}.json`)))));
    // JSON such as null or 5 parses without an error but is no theme.
    return theme && typeof theme === 'object' ? theme : null;
  } catch {
    return null;
  }
}

async function listThemes(): Promise<ThemeSummary[]> {
  const names = (await themeFiles(userThemes())).map((file) => file.slice(0, -'.json'.length));
  const themes = await Promise.all(
    names.map(async (name) => {
      const theme = await readTheme(name);
      // The file name is the fallback: midnight.json that holds just the name "Midnight" gives the
      // id midnight, the name Midnight and the type dark.
      return theme && { id: name, name, type: 'dark', ...pickTexts(theme, ['id', 'name', 'type']) };
    }),
  );
  return themes.filter((theme) => theme !== null);
}

/**
 * Missing and empty values are dropped, so they can't replace the fallbacks in listThemes(); a
 * number such as 5 becomes "5".
 */
const pickTexts = (theme: Record<string, unknown>, keys: (keyof ThemeSummary)[]): Partial<ThemeSummary> =>
  Object.fromEntries(keys.filter((key) => theme[key]).map((key) => [key, String(theme[key])]));

export function registerThemeHandlers(): void {
  const copied = copyShippedThemes().catch((failure) =>
    appLogger.warn('system', 'Themes could not be copied', messageOf(failure)),
  );
  registerChannels(themeChannels, {
    'themes:list': async () => {
      await copied;
      return listThemes();
    },
    'themes:load': async (_event, id) => {
      await copied;
      return readTheme(id);
    },
    'themes:sync': () =>
      copyShippedThemes().then(
        () => ({ success: true }),
        (failure) => ({ success: false, error: messageOf(failure) }),
      ),
  });
}

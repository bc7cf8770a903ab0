/*
 * Starts, finds, switches and ends the shells behind the terminal tabs, with one map entry at most
 * for a tab id. A page that asks for a tab gets the running session with its output so far, or a
 * new one in the shell chosen by the tab or the settings. An entry goes when its shell exits by
 * itself or is killed. A switch kills the old shell and starts the next under the same id, for the
 * same page.
 */
import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import type { PanelTab, TerminalAttachRequest, TerminalAttachResult } from '@pelmor/contract';
import type { IpcEvent, ShellPage } from '@pelmor/shell';
import { getUserSettings } from '../settings/userSettings';
import { shell } from '../shell';
import { layoutsOf, panelsOf } from '../windows/layout';
import { projectOf } from '../windows/projectOf';
import { getAppState, windowManager } from '../windows/windowManager';
import { resolveShellProfile } from './shellProfiles';
import { TerminalSession } from './TerminalSession';

type Spawn = typeof import('@lydell/node-pty').spawn;
/**
 * Loaded on first need; the type above costs nothing at run time.
 */
const loadSpawn = async (): Promise<Spawn> => (await import('@lydell/node-pty')).spawn;

/** By the id of their tab. */
export const terminalSessions = new Map<string, TerminalSession>();

export const configuredShell = (): string => getUserSettings().terminal.default_shell;

const findLayoutTab = (event: IpcEvent, tabId: string): PanelTab | undefined =>
  layoutsOf(getAppState(event))
    .flatMap((layout) => panelsOf(layout))
    .flatMap(({ tabs }) => tabs)
    .find(({ id }) => id === tabId);

interface Start {
  choice: string;
  cwd: string;
  cols: number;
  rows: number;
}

/** In one that is gone, the new process would end at once, and take its tab and the reason with it. */
function checkFolder(folder: string): void {
  // A missing folder gives undefined instead of an exception, and a file with that name is refused
  // too.
  if (!statSync(folder, { throwIfNoEntry: false })?.isDirectory())
    throw new Error(`The folder ${folder} does not exist.`);
}

/** Gives back the session, and the notice for a shell that isn't there. */
function spawnTerminalSession(spawn: Spawn, id: string, page: ShellPage, { choice, cwd, cols, rows }: Start) {
  const { profile, unavailable } = resolveShellProfile(choice);
  checkFolder(cwd);
  const notice = unavailable
    ? `\x1b[33mShell "${unavailable}" isn't available, so ${profile.name} was started instead. Choose another shell from the terminal's ▾ menu or in Settings.\x1b[0m\r\n`
    : '';
  const env = { ...process.env, TERM: 'xterm-256color', COLORTERM: 'truecolor', PROMPT_EOL_MARK: '' };
  const pty = spawn(profile.path, profile.args, { name: 'xterm-256color', cols, rows, cwd, env });
  // This callback runs only for a shell that ends by itself. A killed session skips it, so the
  // late exit of an old shell can't remove the successor that a switch has put under the same id.
  const session = new TerminalSession(id, pty, profile.id, cwd, page, notice, () =>
    terminalSessions.delete(id),
  );
  terminalSessions.set(id, session);
  return { session, notice };
}

export function killTerminalSession(id: string): void {
  terminalSessions.get(id)?.kill();
  terminalSessions.delete(id);
}

/** The page listens before it asks, and takes output from the answer on: so every character arrives once. */
export async function attachOrCreate(
  event: IpcEvent,
  request: TerminalAttachRequest,
): Promise<TerminalAttachResult> {
  // The only wait in this function comes before the lookup. From there to the new map entry
  // nothing else can run, so two requests for one tab can't both start a shell.
  const spawn = await loadSpawn();
  const id = request.tabId || randomUUID();
  const running = terminalSessions.get(id);
  if (running) return { id, buffer: running.attach(event.page), isNew: false, shellId: running.shellId };
  const tab = findLayoutTab(event, id);
  // Closed meanwhile: nothing would ever end its shell.
  if (request.tabId && !tab) throw new Error('Terminal tab not found.');
  // The tab's own choice goes before the setting. A size of 0 is replaced too, not just a missing
  // one.
  const { session, notice } = spawnTerminalSession(spawn, id, event.page, {
    choice: tab?.meta?.shell ?? configuredShell(),
    cwd: request.cwd || projectOf(event) || shell.app.paths.home,
    cols: request.cols || 80,
    rows: request.rows || 24,
  });
  // The notice travels apart from the empty buffer. It also opens the session's scrollback, so a
  // later attach shows it again.
  return { id, buffer: '', isNew: true, shellId: session.shellId, notice };
}

export async function switchShell(
  event: IpcEvent,
  tabId: string,
  choice: string,
): Promise<{ title: string }> {
  const spawn = await loadSpawn();
  const tab = findLayoutTab(event, tabId);
  if (tab?.type !== 'terminal') throw new Error('Terminal tab not found.');
  const old = terminalSessions.get(tabId);
  // Checked before anything changes: a failure after the kill would leave the tab without a shell.
  if (old) checkFolder(old.cwd);
  // The title names the shell that really starts, while `meta` keeps the choice as asked. An
  // unavailable choice is therefore tried again at the next start.
  const title = resolveShellProfile(choice).profile.name;
  Object.assign(tab, { title, meta: { ...tab.meta, shell: choice } });
  // Without a running shell only the tab changes, and the next attach starts the new choice.
  if (old) {
    const { cols, rows } = old.pty;
    killTerminalSession(tabId);
    const { session, notice } = spawnTerminalSession(spawn, tabId, old.page, {
      choice,
      cwd: old.cwd,
      cols,
      rows,
    });
    // `\x1bc` resets the terminal and so clears what the old shell left on the page. It is sent
    // directly and not stored, as the new scrollback already begins with the notice.
    session.send(`\x1bc${notice}`);
  }
  await windowManager.saveWindowState(getAppState(event).id);
  return { title };
}

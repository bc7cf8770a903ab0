/*
 * Keeps the MCP state of the window's project and carries out its registration and removal through
 * the bridge. A check resets the store and then fills in what the core answers; a change marks its
 * activity, waits for the outcome and records it. Both compare the `checks` counter after waiting,
 * so an answer that comes after a newer check leaves the store alone.
 */
import { messageOf, type Outcome } from '@pelmor/contract';
import { toast } from 'sonner';
import { create } from 'zustand';
import { bridgeTo } from '../bridge';
import { markGettingStartedStep } from '../getting-started/useGettingStartedStore';
import { boundBridge } from '../project/boundBridge';

const FAILED_SHOWN_MS = 2000;

interface McpStore {
  /** Null until the core has said it for the open project. */
  registration: 'none' | 'ready' | 'needsCli' | null;
  /**
   * `failed` stays only for a moment after a change went wrong; null means that nothing is going
   * on.
   */
  activity: 'initializing' | 'disabling' | 'failed' | null;
  isDialogOpen: boolean;
}

const UNKNOWN: McpStore = { registration: null, activity: null, isDialogOpen: false };

/** Whether the window's project is registered with coding agents. */
export const useMcpStore = create(() => UNKNOWN);

/** Answers that were asked for before the last check are about another project. */
let checks = 0;

/**
 * The title doubles as the toast's id, so a repeated error replaces its toast instead of stacking
 * up.
 */
const showError = (title: string, description: string) =>
  toast.error(title, { id: title, description, duration: 6000, closeButton: true });

export async function checkMcpStatus(project: string | null): Promise<void> {
  checks += 1;
  const check = checks;
  // Clears the state before asking, so the previous project's registration isn't shown for the new
  // one.
  useMcpStore.setState(UNKNOWN);
  if (!project) return;
  try {
    const { registered, cliInstalled } = await bridgeTo({ project }).mcp.status();
    if (check !== checks) return;
    useMcpStore.setState({ registration: registered ? (cliInstalled ? 'ready' : 'needsCli') : 'none' });
    if (!registered || cliInstalled) return;
    showError(
      'MCP needs the Pelmor CLI',
      "This project is registered, but the Pelmor CLI isn't installed — install it from Settings for Claude/Codex to actually launch it.",
    );
  } catch (failure) {
    // Registration stays null here, which keeps the button hidden.
    console.warn('Failed to check MCP status:', failure);
  }
}

async function change(
  activity: 'initializing' | 'disabling',
  ask: () => Promise<Outcome>,
  failureTitle: string,
): Promise<void> {
  // Drops a second click while the same change is still running.
  if (useMcpStore.getState().activity === activity) return;
  const check = checks;
  useMcpStore.setState({ activity });
  // A rejected call becomes an unsuccessful outcome, so both kinds of failure take the same path
  // below.
  const { success, message } = await ask().catch((failure) => ({
    success: false,
    message: messageOf(failure),
  }));
  if (!success) {
    console.error(`${failureTitle}:`, message);
    showError(failureTitle, message || 'Unknown error');
  }
  // Comes before the counter check, so the step counts even if the user has switched projects
  // meanwhile.
  if (success && activity === 'initializing') markGettingStartedStep('outside');
  if (check !== checks) return;
  // Spreading UNKNOWN also ends the activity and closes the dialog. A failure leaves both
  // registration and dialog as they were, so the user can try again.
  if (success)
    return useMcpStore.setState({ ...UNKNOWN, registration: activity === 'disabling' ? 'none' : 'ready' });
  useMcpStore.setState({ activity: 'failed' });
  // Looks at the state again when the time is up: if a retry has started by then, its
  // `initializing` or `disabling` stays.
  setTimeout(
    () => useMcpStore.setState((now) => (now.activity === 'failed' ? { activity: null } : now)),
    FAILED_SHOWN_MS,
  );
}

export const initializeMcp = (): Promise<void> =>
  change('initializing', () => boundBridge().mcp.initialize(), 'Failed to initialize MCP');

export const disableMcp = (): Promise<void> =>
  change('disabling', () => boundBridge().mcp.disable(), 'Failed to disable MCP');

/*
 * Shows the MCP registration of the active project as a status button and lets the user change it.
 * The store holds the state; the button asks for a fresh check when the project or the CLI
 * installation changes. A click registers an unregistered project at once, but opens the
 * confirmation dialog for a registered one.
 */
import { Plug } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { classes } from '../elements/classes';
import { StatusButton } from '../layout/StatusButton';
import { useActiveProject } from '../project/useAppState';
import { useSettingsStore } from '../settings/settingsStore';
import { DisableMcpDialog } from './DisableMcpDialog';
import { checkMcpStatus, disableMcp, initializeMcp, useMcpStore } from './useMcpStore';

/**
 * Keyed by activity and registration together, since a current activity takes the label over:
 * `failed` on an unregistered project reads "MCP failed", while the tip still comes from `none`.
 */
const LABELS = {
  initializing: 'Initializing…',
  disabling: 'Disabling…',
  failed: 'MCP failed',
  needsCli: 'MCP needs CLI',
  ready: 'MCP ready',
  none: 'Initialize MCP',
};

const TIPS = {
  needsCli: "This project is registered, but the Pelmor CLI isn't installed — install it from Settings.",
  ready: 'This project is registered as an MCP server for Claude Code. Click to disable.',
  none: 'Register this project with Claude Code / Codex as an MCP server.',
};

const setDialogOpen = (isDialogOpen: boolean) => useMcpStore.setState({ isDialogOpen });

export function McpButton(): ReactNode {
  const project = useActiveProject();
  // Used only to run the effect again, so that `needsCli` can turn into `ready` after an
  // installation.
  const isCliInstalled = useSettingsStore(({ settings }) => settings?.cli?.installed);
  // biome-ignore lint/correctness/useExhaustiveDependencies: installing the command changes the answer
  useEffect(() => void checkMcpStatus(project), [project, isCliInstalled]);
  const { registration, activity, isDialogOpen } = useMcpStore();
  // Nothing is shown without a project, before the check has answered, or after it failed.
  if (!registration) return null;
  const isRed = activity === 'failed' || registration === 'needsCli';
  return (
    <>
      <StatusButton
        tip={TIPS[registration]}
        icon={<Plug size={13} />}
        label={LABELS[activity ?? registration]}
        className={classes(registration === 'ready' && 'text-success', isRed && 'text-error')}
        isBusy={activity === 'initializing' || activity === 'disabling'}
        onClick={() => (registration === 'none' ? initializeMcp() : setDialogOpen(true))}
      />
      <DisableMcpDialog open={isDialogOpen} onConfirm={disableMcp} onCancel={() => setDialogOpen(false)} />
    </>
  );
}

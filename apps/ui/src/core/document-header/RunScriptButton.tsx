/*
 * Offers a button that saves a script's open drafts and then runs its file with bash in a new
 * terminal tab. The order matters: bash reads the file from disk, so the drafts must be written
 * before the command is sent. A failure on the way ends the run and is shown as a toast.
 */
import { Play } from 'lucide-react';
import type { ReactNode } from 'react';
import { toast } from 'sonner';
import { documentDrafts } from '../drafts/saveDocumentTab';
import { allTabs } from '../drafts/tabDrafts';
import { IconButton } from '../elements/Button';
import { Tip } from '../elements/Tip';
import { rememberPlace } from '../focus/rememberPlace';
import { usePanelStore } from '../panels/usePanelStore';
import { newTerminalTab } from '../tabs/panelTabs';
import { sendOnceAttached } from '../terminal/terminalInput';
import { useTerminalShells } from '../terminal/useTerminalShells';
import { quoteForShell } from './quoteForShell';

async function runScript(source: string, shellPath: string): Promise<void> {
  const place = rememberPlace();
  // More than one tab can show the same file, so each one with a draft is saved, one after the
  // other.
  const open = (await allTabs()).filter((tab) => tab.source === source && documentDrafts.has(tab));
  // Throwing here comes before the panel opens, so a failed save leaves no terminal behind and no
  // outdated script runs.
  for (const tab of open)
    if ((await documentDrafts.save(tab, { background: false })) !== 'saved')
      throw new Error('Its changes could not be saved first.');
  const { setBottomActiveView, openBottomPanel } = usePanelStore.getState();
  setBottomActiveView('terminal');
  openBottomPanel();
  const { tabId } = await newTerminalTab(place);
  // The line break at the end makes the shell run the command. For a POSIX shell, `/it's/a.sh` is
  // sent as `bash '/it'\''s/a.sh'`.
  sendOnceAttached(tabId, `bash ${quoteForShell(source, shellPath)}\n`);
}

/** Runs a shell script in a new terminal. */
export function RunScriptButton({ source }: { source: string }): ReactNode {
  const { data: list } = useTerminalShells();
  // The quoting depends on the default shell, so there is no button until the shells are known.
  if (!list) return null;
  // A shell that is configured by its path has that as its id.
  const shellPath = list.shells.find(({ id }) => id === list.defaultId)?.path ?? list.defaultId;
  const run = () =>
    runScript(source, shellPath).catch((failure: Error) =>
      toast.error('The script could not be started', { description: failure.message }),
    );
  return (
    <Tip label="Run script" side="bottom" align="end">
      <IconButton label="Run script" onClick={() => void run()}>
        <Play size={13} className="text-icon-success" />
      </IconButton>
    </Tip>
  );
}

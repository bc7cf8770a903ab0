/*
 * Registers the sending of requests: its commands, the response panel with its badge, and the run
 * buttons. The commands look up the editor and the active tab's run when they are used, so nothing
 * is tied to a tab in advance. `start` connects the stored responses to the life of the documents
 * and loads the sending code ahead of the first request.
 */
import { ListVideo, LoaderCircle, MessageSquareReply, Play } from 'lucide-react';
import { cachedActiveTab } from '../cache/cachedTabs';
import type { Command } from '../commands/command';
import { onTextForgotten } from '../drafts/openTexts';
import { onSectionsRenumbered } from '../editors/pelmor/sections/sectionNumbers';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import type { Feature } from '../feature/Feature';
import { goToResponse } from './goToResponse';
import { LateResponsePanel, preloadPanel } from './panel/lateViews';
import { LinkedCardRunButton, RunAllButton } from './RunButtons';
import { documentEditor, forgetResponses, loadSending, sendAtCursor, startRun, stopRun } from './runActions';
import { useResponseStore } from './stores/responseStore';
import { runOf, useRunStore } from './stores/useRunStore';

const activeTabId = () => cachedActiveTab('main')?.id;

/** The key that starts a run also stops it. */
const sendingCommand = (
  send: () => unknown,
): Pick<Command, 'keyWorksIn' | 'keyLeftTo' | 'condition' | 'action'> => ({
  keyWorksIn: ['editor'],
  // Find bars, the commit message and a stream's editor have their own Mod+Enter.
  keyLeftTo: 'textarea, [data-takes-send-key] *, :is([role="dialog"], [role="alertdialog"]) *',
  // The editor may belong to a tab that isn't the active one, and the command is then off. With
  // neither editor nor tab, undefined is compared with null, which keeps it off too.
  condition: () => documentEditor()?.storage.tabId === (activeTabId() ?? null),
  // Looked up at each press. Both commands share this, so Send Request also stops a run that Run
  // All Requests began, and `send` is called only when the active tab has no run.
  action: () => (runOf(activeTabId()) ? stopRun(activeTabId()) : send()),
});

function RunningBadge() {
  // The selector gives a boolean, so the badge is drawn anew when that flips and not on each
  // change of the runs. A run whose tab isn't marked `isShown` doesn't light it.
  const isRunning = useRunStore((runs) => Object.values(runs).some((tab) => tab?.run && tab.isShown));
  if (!isRunning) return null;
  return <LoaderCircle size={10} aria-hidden className="absolute top-0 right-0 animate-spin text-accent" />;
}

export const requestEngineFeature = {
  commands: [
    {
      name: 'sendRequest',
      label: 'Send Request',
      description: 'Send the request at the cursor, or stop the one under way',
      icon: Play,
      shortcut: 'SendRequest',
      ...sendingCommand(() => sendAtCursor(documentEditor())),
    },
    {
      name: 'runAllRequests',
      label: 'Run All Requests',
      description: 'Send every request of the document in turn',
      icon: ListVideo,
      shortcut: 'RunAllRequests',
      ...sendingCommand(() => startRun(documentEditor(), 'all')),
    },
    {
      name: 'goToResponse',
      label: 'Go to Response',
      description: 'Move the keyboard to the response, and back to the document',
      icon: MessageSquareReply,
      shortcut: 'GoToResponse',
      keyWorksIn: ['editor'],
      action: goToResponse,
    },
  ],
  sidebarViews: {
    responsePanel: {
      title: 'Response Panel',
      icon: MessageSquareReply,
      side: 'right',
      view: LateResponsePanel,
      Badge: RunningBadge,
    },
  },
  items: [
    { slot: 'documentActions', View: RunAllButton },
    { slot: 'linkedCardActions', View: LinkedCardRunButton },
  ],
  start() {
    onTextForgotten(forgetResponses);
    // The run under way and the stored responses both go by section number, so both have to
    // follow. If only one did, a response could end up with another section.
    onSectionsRenumbered(({ tabId, numbers }) => {
      runOf(tabId)?.followRenumbering(numbers);
      useResponseStore.getState().renumberResponses(tabId, numbers);
    });
    // The first request shouldn't wait for code, and a window without documents needs none.
    const stop = usePelmorEditorStore.subscribe(({ editor }) => {
      // The store can change while it has no editor, and the wait then goes on.
      if (!editor) return;
      // The first editor is enough. Without this, each later change of the store would ask for the
      // code again.
      stop();
      // Left to idle time, so that loading doesn't compete with drawing the document that was just
      // opened.
      requestIdleCallback(() => void Promise.all([loadSending(), preloadPanel()]));
    });
  },
} satisfies Feature;

import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { matchesShortcut } from '../../commands/keyboardShortcuts';
import { InResponsePanelContext } from '../../editors/pelmor/code/InResponsePanelContext';
import { useActiveTab, usePanelTabs } from '../../tabs/usePanelTabs';
import { hasAnyResponse, sortedResponses, useResponseStore } from '../stores/responseStore';
import { LateResponseFindBar, LateTabResponsesView } from './lateViews';
import { Dot, EmptyHint, ErrorScreen, Executing, failureState } from './PanelStates';
import { usePluginResponseSections, useSavedResponse, useTabResponses } from './panelHooks';

/** Each holds editors. */
const MAX_MOUNTED_RESPONSE_VIEWERS = 8;

/** The open tabs whose responses were shown last, the latest at the end. */
function useMountedTabs(shownTabId: string | undefined): string[] {
  const open = usePanelTabs('main').data?.tabs ?? [];
  const [shown, setShown] = useState<string[]>([]);
  const kept = shown.filter((id) => open.some((tab) => tab.id === id));
  if (shownTabId && shown.at(-1) !== shownTabId)
    setShown([...kept.filter((id) => id !== shownTabId), shownTabId].slice(-MAX_MOUNTED_RESPONSE_VIEWERS));
  return kept;
}

/** The responses of the main panel's active tab. */
export default function ResponsePanel(): ReactNode {
  const tab = useActiveTab('main');
  const tabId = tab?.id;
  const { responses, isLoading } = useTabResponses(tabId);
  const pluginSections = usePluginResponseSections(tabId);
  useSavedResponse(tab);
  useEffect(() => {
    if (tabId) useResponseStore.getState().setActiveTabId(tabId);
  }, [tabId]);

  const entries = sortedResponses(responses);
  const { responseDoc, error = null } = entries.at(-1)?.response ?? {};
  const { protocol } = responseDoc?.attrs ?? {};
  const hasPluginResults = pluginSections.length > 0;
  const failure = entries.length === 1 && !hasPluginResults ? error : null;
  /** While the tab waits, the response before it. */
  const showsContent = hasPluginResults || (!failure && hasAnyResponse(responses));
  const mountedTabs = useMountedTabs(showsContent || isLoading ? tabId : undefined);

  const root = useRef<HTMLElement>(null);
  // Counts how often find was asked for, since each time its field takes the focus.
  const [find, setFind] = useState({ tabId, asked: 0 });
  if (find.tabId !== tabId) setFind({ tabId, asked: 0 });
  const openFind = () => setFind({ tabId, asked: find.asked + 1 });
  const closeFind = () => {
    setFind({ tabId, asked: 0 });
    // The match is selected there, to be copied.
    const text = root.current?.querySelector<HTMLElement>('.cm-content:has(.find-current-match)');
    (text ?? root.current)?.focus();
  };
  const press = (event: KeyboardEvent) => {
    const isFind = matchesShortcut('Find', event);
    if (!isFind && !(event.key === 'Escape' && find.asked)) return;
    event.preventDefault();
    event.stopPropagation();
    if (isFind) openFind();
    else closeFind();
  };

  return (
    <InResponsePanelContext value={true}>
      <section
        ref={root}
        aria-label="Responses"
        data-response-panel
        tabIndex={-1}
        onKeyDownCapture={press}
        className="flex h-full flex-col bg-editor"
      >
        {!showsContent && (isLoading || failure) && (
          <div
            role="status"
            className="flex h-9 shrink-0 items-center gap-2 border-b border-border bg-panel px-3"
          >
            {isLoading ? (
              <span className="text-text-muted">Loading...</span>
            ) : (
              <HeaderState {...failureState(failure, 'Failed')} />
            )}
          </div>
        )}
        {find.asked > 0 && <LateResponseFindBar panel={root} asked={find.asked} onClose={closeFind} />}
        <div className="relative min-h-0 flex-1">
          <div
            className="h-full"
            inert={!showsContent}
            style={showsContent ? undefined : { visibility: 'hidden' }}
          >
            {/* In a fixed order: a view that is moved in the page loses its scroll offsets. */}
            {[...mountedTabs].sort().map((id) => (
              <LateTabResponsesView
                key={id}
                tabId={id}
                isActive={id === tabId}
                pluginSections={id === tabId ? pluginSections : []}
                openFind={openFind}
              />
            ))}
          </div>
          {!showsContent && (
            <div className="absolute inset-0 flex overflow-y-auto p-6">
              {isLoading ? (
                <Executing tabId={tabId} />
              ) : failure ? (
                <ErrorScreen error={failure} protocol={protocol} />
              ) : (
                <EmptyHint />
              )}
            </div>
          )}
        </div>
      </section>
    </InResponsePanelContext>
  );
}

const HeaderState = ({ color, text }: { color: string; text: string }) => (
  <>
    <Dot color={color} />
    <span className="font-semibold">{text}</span>
  </>
);

/*
 * Decides what a panel shows from two sources that may be out of step: the list of its tabs and
 * the content of the active one. Content that belongs to the active tab is shown; otherwise the
 * panel shows an error with a retry, or a loading text over the document seen before. Documents go
 * to a layer that stays mounted with several of them, and everything else goes through a screen
 * picked by content type. Which documents are kept is state, worked out anew in each render from
 * the previous list, the content and the open tabs.
 */
import type { PanelTab, TabContent } from '@pelmor/contract';
import { memo, type ReactNode, Suspense, useEffect, useState } from 'react';
import { toast } from 'sonner';
import { usePluginStore } from '../../plugins/usePluginStore';
import type { PanelId } from '../cache/cachedTabs';
import { useEditorStore } from '../drafts/useEditorStore';
import { Button } from '../elements/Button';
import { DocumentsLayer } from './DocumentsLayer';
import { EmptyPanel } from './EmptyPanel';
import { getTabTitle } from './getTabTitle';
import { type KeptDocuments, keepDocuments } from './keptDocuments';
import { closeTab } from './panelTabs';
import { TakesFocus } from './TakesFocus';
import { tabTypes } from './tabTypes';
import { TAB_LOAD_TIMEOUT, useActiveTabContent } from './useActiveTabContent';
import { usePanelTabs } from './usePanelTabs';

const Notice = ({ children }: { children: ReactNode }): ReactNode => (
  <div className="flex h-full flex-col items-center justify-center gap-3 p-6 text-center text-text-muted">
    {children}
  </div>
);

/** A file without text: binary ones have their own viewer, large ones come in pieces. What was typed outlives it. */
const isMissing = ({ type, tabId, content, streamable, unsupported }: TabContent): boolean =>
  type === 'document' &&
  content === null &&
  !streamable &&
  !unsupported &&
  useEditorStore.getState().unsaved[tabId] === undefined;

function Screen({
  panelId,
  tab,
  content,
}: {
  panelId: PanelId;
  tab: PanelTab;
  content: TabContent;
}): ReactNode {
  // Checked before the lookup by type, so that a document without text gets this notice, along
  // with the reason if the content names one.
  if (isMissing(content)) {
    return (
      <Notice>
        <p className="text-text">This file is not available</p>
        {content.problem && <p className="max-w-md text-sm select-text">{content.problem}</p>}
      </Notice>
    );
  }
  // Goes by the type of the content. A type that has no screen renders nothing.
  const { screen: TabScreen } = tabTypes[content.type];
  return TabScreen && <TabScreen panelId={panelId} tab={tab} content={content} />;
}

/** Closes a tab that can't be shown in time, so that it doesn't hold up the panel at every start. */
function useLoadLimit(panelId: PanelId, tabId: string | null, error: Error | null): void {
  // The timeout is told from other errors by its message alone, so the loader has to throw exactly
  // this text.
  const timedOut = error?.message === TAB_LOAD_TIMEOUT;
  useEffect(() => {
    if (!timedOut || !tabId) return;
    void closeTab({ panelId, tabId });
    toast.warning('File too large to render', { description: 'Removed the tab for better performance.' });
  }, [timedOut, panelId, tabId]);
}

/** Plugins learn from the conditions of their editor actions also that no document shows. */
function useActionsWithoutDocument(content: TabContent | null): void {
  const actions = usePluginStore((store) => store.editorActions);
  useEffect(() => {
    // Null means that nothing current is there yet, so plugins hear nothing until the content has
    // arrived.
    if (!content || content.type === 'document') return;
    for (const { id, predicate } of actions) {
      // Each condition has its own try, so one that throws is logged and the rest still run.
      try {
        // Called only so that the plugin notices; the result is dropped. Settings are passed
        // whole, other types as an object with just a title.
        predicate?.(content.type === 'settings' ? content : { title: '' });
      } catch (failure) {
        console.error(`[Plugins] The condition of the editor action "${id}" failed:`, failure);
      }
    }
  }, [actions, content]);
}

/** What a panel shows: its active tab's screen, over the editors of the documents shown last. */
export const PanelContent = memo(function PanelContent({ panelId }: { panelId: PanelId }): ReactNode {
  const { data: list } = usePanelTabs(panelId);
  const { data: content, error, refetch } = useActiveTabContent(panelId);
  const [kept, setKept] = useState<KeptDocuments>([]);
  const tabs = list?.tabs ?? [];
  const tab = tabs.find(({ id }) => id === list?.activeTabId);
  useLoadLimit(panelId, tab?.id ?? null, error);

  // For a type that shares its screen, content of the same type will do even if it was loaded for
  // another tab. Switching between two such tabs then shows no loading text.
  const isShared = tab !== undefined && content?.type === tab.type && tabTypes[tab.type].sharesScreen;
  // A timeout isn't shown as a problem, because useLoadLimit closes that tab and says so in a
  // toast.
  const problem = error?.message === TAB_LOAD_TIMEOUT ? undefined : error?.message;
  // If tab b is active while the content is still that of a, the ids differ and this is false,
  // unless the two share a screen. An outgoing list makes it false in any case.
  const isCurrent = problem === undefined && !list?.isOutgoing && (content?.tabId === tab?.id || isShared);
  const current = isCurrent ? (content ?? null) : null;
  // A missing file is passed as null, so that no editor is kept for it on account of this content.
  const documents = keepDocuments(
    kept,
    content && !isMissing(content) ? content : null,
    tabs.map(({ id }) => id),
  );
  // Setting state during render makes React render this component again at once. It ends only
  // because keepDocuments hands back the same array when nothing changed; a fresh but equal array
  // each time would loop.
  if (documents !== kept) setKept(documents);
  useActionsWithoutDocument(current);

  // All hooks stand above this return, since React needs them in the same order at every render.
  // The hints appear only in the main panel, and only once the list has loaded and is empty.
  if (!tab) return panelId === 'main' && list && tabs.length === 0 ? <EmptyPanel /> : null;
  // Null also when the current content is no document or a missing file, and then the Screen below
  // takes over.
  const active = documents.find(({ tabId }) => tabId === current?.tabId) ?? null;
  // Until the tab's own content is there, the last document stays in sight, since an empty panel would flicker.
  const last =
    current || problem !== undefined
      ? null
      : (documents.find(({ tabId }) => tabId === content?.tabId) ?? null);
  // Going from document a to b, while the content is still that of a: current is null, last is a,
  // so its editor stays drawn as outgoing under the loading text. Once b arrives, current and
  // active are both b and last is null.
  return (
    <>
      {documents.length > 0 && (
        <DocumentsLayer
          panelId={panelId}
          documents={documents}
          active={active ?? last}
          isOutgoing={last !== null}
        />
      )}
      {problem !== undefined && (
        <Notice>
          <p className="text-text">{tab.title} could not be opened</p>
          <p className="max-w-md text-sm select-text">{problem}</p>
          <Button onClick={() => void refetch()}>Try again</Button>
          <TakesFocus tabId={tab.id} isShown />
        </Notice>
      )}
      {!current && problem === undefined && (
        <p className="absolute inset-0 flex animate-late-in items-center justify-center bg-bg text-text-muted">
          Loading…
        </p>
      )}
      {current && !active && (
        <div
          role="tabpanel"
          aria-label={getTabTitle(tab)}
          tabIndex={-1}
          className="relative h-full outline-none"
        >
          <Suspense>
            <Screen panelId={panelId} tab={tab} content={current} />
            <TakesFocus tabId={tab.id} isShown />
          </Suspense>
        </div>
      )}
    </>
  );
});

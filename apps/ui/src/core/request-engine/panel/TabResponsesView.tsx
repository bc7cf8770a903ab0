/*
 * Draws the responses of one tab, either alone in the panel or as a list of foldable cards below
 * the plugins' results. The responses come from useTabResponses, and those with a document or an
 * error become entries. Their objects then identify the cards in useCollapsedCards, which compares
 * them by identity to notice a new response. From that state foldOf gives a card its fold, while
 * the toolbar changes the responses' cards together through setCollapsed.
 */
import type { ResponsePanelSection } from '@pelmor/sdk/ui';
import { ChevronsDown, ChevronsUp, Search } from 'lucide-react';
import { type CSSProperties, type ReactNode, useState } from 'react';
import { ErrorBoundary } from '../../elements/ErrorBoundary';
import { type SectionResponse, sortedResponses } from '../stores/responseStore';
import { CardButton, CardFrame, FIND_LABEL } from './cardParts';
import { Dot, ExecutingAnew } from './PanelStates';
import { useTabResponses } from './panelHooks';
import { SectionCard, SingleResponse } from './SectionCard';

interface TabResponsesViewProps {
  tabId: string;
  isActive: boolean;
  /** Those with results for this tab. */
  pluginSections: ResponsePanelSection[];
  openFind(): void;
}

/** A section's card is known by its entry, which outlives a renumbering of the sections; a plugin's by its id. */
type Card = SectionResponse | string;

/**
 * A card in neither collapsed nor opened is open without the user having asked for it, so it
 * doesn't hold back the next response.
 */
interface Cards {
  seen: Card[];
  collapsed: Card[];
  /** By the user. */
  opened: Card[];
}

/** Which cards are collapsed. A new response opens its own card and collapses the others, unless the user reads one. */
function useCollapsedCards(entries: SectionResponse[], pluginIds: string[]) {
  const [{ seen, collapsed, opened }, setState] = useState<Cards>({ seen: [], collapsed: [], opened: [] });
  // An entry with only an error doesn't count here, so it moves no other card. When several
  // responses come in one render, the last in the list is the one that opens.
  const latest = entries.findLast((entry) => entry.responseDoc && !seen.includes(entry));
  if (latest) {
    // Reading ends when the opened response is replaced, since the new object isn't in opened. An
    // opened plugin card doesn't count.
    const isReading = entries.some((entry) => opened.includes(entry));
    const others = entries.filter((entry) => entry !== latest);
    // With other responses in the list, the plugins' cards collapse too. Beside a sole response
    // they keep the fold they have.
    const plugins = pluginIds.filter((id) => others.length > 0 || collapsed.includes(id));
    const added = entries.filter((entry) => !seen.includes(entry));
    // Set while rendering, so React starts over before it draws cards with the old folds. It
    // doesn't loop, as the entries are then in seen and latest is undefined. With A seen and B
    // new, collapsed becomes [A]; had the user opened A, B is added to collapsed instead.
    setState({
      seen: entries,
      collapsed: isReading ? [...collapsed, ...added] : [...others, ...plugins],
      opened: isReading ? opened : [],
    });
  }
  // Starts from the lists of this render, so several cards belong in one call: a second call in
  // the same handler would undo the first. Expanding counts as opening by the user, which keeps
  // later responses collapsed.
  const setCollapsed = (cards: Card[], isCollapsed: boolean) => {
    const without = (list: Card[]) => list.filter((card) => !cards.includes(card));
    setState({
      seen,
      collapsed: [...without(collapsed), ...(isCollapsed ? cards : [])],
      opened: [...without(opened), ...(isCollapsed ? [] : cards)],
    });
  };
  const foldOf = (card: Card) => ({
    isOpen: !collapsed.includes(card),
    toggle: () => setCollapsed([card], !collapsed.includes(card)),
  });
  return { foldOf, setCollapsed };
}

/** One response fills the panel; several, or one beside a plugin's results, are a list of cards. */
export default function TabResponsesView({
  tabId,
  isActive,
  pluginSections,
  openFind,
}: TabResponsesViewProps): ReactNode {
  const shown = useTabResponses(tabId);
  const entries = sortedResponses(shown.responses).filter(
    ({ response }) => response.responseDoc || response.error,
  );
  /** A section that is sent for the first time has no card yet. */
  const isNewRunning =
    shown.isLoading && !entries.some(({ sectionIndex }) => sectionIndex === shown.runningIndex);
  // The same objects as in entries: a copy made here would look new in each render and set the
  // state without end.
  const responses = entries.map(({ response }) => response);
  const { foldOf, setCollapsed } = useCollapsedCards(
    responses,
    pluginSections.map(({ id }) => id),
  );
  const shared = { tabId, isActive, openFind };

  return (
    <div className={isActive ? 'flex h-full flex-col' : 'hidden'}>
      {entries.length <= 1 && pluginSections.length === 0 ? (
        <SingleResponse {...shared} {...entries[0]} isRunning={shown.isLoading} />
      ) : (
        <>
          {(entries.length > 1 || isNewRunning) && (
            <div className="flex h-7 shrink-0 items-center border-b border-border bg-panel px-1.5">
              <div role="status" className="min-w-0 flex-1 px-1">
                {isNewRunning && <ExecutingAnew tabId={tabId} />}
              </div>
              <CardButton label={FIND_LABEL} icon={Search} onClick={openFind} />
              <CardButton
                label="Expand all requests"
                icon={ChevronsDown}
                onClick={() => setCollapsed(responses, false)}
              />
              <CardButton
                label="Collapse all requests"
                icon={ChevronsUp}
                onClick={() => setCollapsed(responses, true)}
              />
            </div>
          )}
          <div
            data-response-scroller
            className="min-h-0 flex-1 overflow-y-auto"
            style={{ '--response-cards': pluginSections.length + entries.length } as CSSProperties}
          >
            {pluginSections.map(({ id, label, component: Results }) => (
              <CardFrame
                key={id}
                band="var(--accent)"
                fold={foldOf(id)}
                summary={
                  <>
                    <Dot color="bg-success" />
                    <span className="truncate font-mono font-bold">{label}</span>
                    <span className="text-xs font-semibold tracking-[.06em] text-accent">RESULTS</span>
                  </>
                }
              >
                <ErrorBoundary>
                  <Results tabId={tabId} embedded />
                </ErrorBoundary>
              </CardFrame>
            ))}
            {entries.map((entry) => (
              <SectionCard
                key={entry.sectionIndex}
                {...shared}
                {...entry}
                isRunning={entry.sectionIndex === shown.runningIndex}
                fold={foldOf(entry.response)}
                showJump={entries.length > 1}
              />
            ))}
          </div>
        </>
      )}
    </div>
  );
}

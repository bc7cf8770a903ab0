/*
 * Draws the opened part of a history card: a tab for the recorded request and one for the
 * response. Both tabs pass their contents to `sectionsOf`, which builds the foldable sections and
 * the buttons for all of them. Which tab is shown and which sections are closed lives in `view`,
 * owned by the parent, so every click goes out through `changeView` and comes back as new
 * properties. A response may instead be drawn by a renderer or viewer registered for the entry.
 */
import type { HeaderEntry, HistoryEntry } from '@pelmor/contract';
import { ChevronsDown, ChevronsUp } from 'lucide-react';
import type { ReactNode } from 'react';
import { historyAdapterRegistry } from '../../../plugins/historyRegistries';
import { IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { ErrorBoundary } from '../../elements/ErrorBoundary';
import { moveFocusInTabList } from '../../elements/moveFocusInTabList';
import type { AttachmentChange } from '../entries/checkAttachmentChanges';
import { getHistoryRenderer } from '../entries/entryBuilders';
import { historyStatusColor } from '../entries/formatting';
import { summariesOf } from '../entries/summariesOf';
import type { CardView } from './CardView';
import { HighlightMatch } from './HighlightMatch';
import { HistoryAttachmentList } from './HistoryAttachmentList';
import { HistorySection } from './HistorySection';

interface CardDetailsProps {
  entry: HistoryEntry;
  query: string;
  view: CardView;
  /**
   * Takes only the fields that change; a click on a tab sends `tab` and leaves `closed` out.
   */
  changeView: (changed: Partial<CardView>) => void;
  /**
   * Used by the request tab alone, for its list of attached files.
   */
  changes: AttachmentChange[];
  /** To the entry's document. */
  link: ReactNode;
  /**
   * Keeps the copy buttons of the sections visible all the time.
   */
  isGlobal: boolean;
  /**
   * Takes away the buttons that open and close all sections.
   */
  isStream: boolean;
}

/**
 * Keys are the headings, shown in the order in which they are written.
 */
type Contents = Record<string, string | HeaderEntry[] | undefined>;

/** The sections of the tab that have content, and the buttons that open and close them all. */
function sectionsOf(contents: Contents, { view, changeView, query, isGlobal, isStream }: CardDetailsProps) {
  // Texts and lists both have a length, so one test drops what is missing or empty. The tab is
  // part of the name because both tabs have "Headers" and "Body": closing "request Body" leaves
  // "response Body" open.
  const shown = Object.entries(contents).flatMap(([label, content]) =>
    content?.length ? { label, content, name: `${view.tab} ${label}` } : [],
  );
  // The names are first taken out and then added again only when closing, so none is listed twice.
  // Sections of the other tab stay as they are: closing "request Body" while "response Body" is
  // closed leaves both in the list.
  const setOpen = (names: string[], open: boolean) =>
    changeView({ closed: [...view.closed.filter((name) => !names.includes(name)), ...(open ? [] : names)] });
  const names = shown.map(({ name }) => name);
  // Looks only at the sections shown now. As soon as one is closed, "Expand all" can be used and
  // "Collapse all" can't, so exactly one of the two is enabled at a time.
  const areAllOpen = !names.some((name) => view.closed.includes(name));
  return {
    pair: shown.length > 0 && !isStream && (
      <span className="ml-auto flex shrink-0">
        <IconButton label="Expand all" disabled={areAllOpen} onClick={() => setOpen(names, true)}>
          <ChevronsDown size={13} />
        </IconButton>
        <IconButton label="Collapse all" disabled={!areAllOpen} onClick={() => setOpen(names, false)}>
          <ChevronsUp size={13} />
        </IconButton>
      </span>
    ),
    sections: shown.map(({ label, content, name }) => {
      // The view lists what is closed, so a section that was never touched starts open.
      const open = !view.closed.includes(name);
      return (
        <HistorySection
          key={name}
          {...{ label, content, query, open }}
          alwaysShowsCopy={isGlobal}
          onToggle={() => setOpen([name], !open)}
        />
      );
    }),
  };
}

function RequestTab(properties: CardDetailsProps): ReactNode {
  const { entry, query, changes, link } = properties;
  // The address comes from `meta` and the sections from `request`; a dash stands in for a missing
  // address.
  const { meta, request } = summariesOf(entry);
  const { pair, sections } = sectionsOf(
    { Headers: request.headers, Authentication: request.auth?.rows, Body: request.body },
    properties,
  );
  return (
    <>
      <div className="flex items-start gap-1">
        <p className="min-w-0 flex-1 rounded bg-editor px-1.5 py-1 font-mono wrap-anywhere select-text">
          <HighlightMatch text={meta.url || '—'} query={query} />
        </p>
        {pair}
      </div>
      {sections}
      {request.fileAttachments && (
        <HistoryAttachmentList attachments={request.fileAttachments} changes={changes} query={query} />
      )}
      {link && (
        <div>
          <h4 className="flex h-6 items-center font-medium text-text-muted">Source file</h4>
          {link}
        </div>
      )}
    </>
  );
}

/**
 * Looks for the most specific display first: a renderer found for the entry, then the viewer of
 * the plugin that captured it, and last the common sections.
 */
function ResponseTab(properties: CardDetailsProps): ReactNode {
  const { entry } = properties;
  const Renderer = getHistoryRenderer(entry);
  if (Renderer) return <Renderer entry={entry} />;
  const Viewer = historyAdapterRegistry.get(entry.pluginId ?? '')?.ResponseViewer;
  // The viewer gets the full states where the entry has them, and the summaries otherwise.
  if (Viewer)
    return (
      <Viewer
        responseState={entry.responseState ?? entry.response}
        requestState={entry.requestState ?? entry.request}
      />
    );

  // An error replaces the status line, but recorded headers and body are still shown below it. The
  // note about missing data appears only if there is neither an error nor a section.
  const { status, statusText, contentType, error, headers, body } = summariesOf(entry).response;
  const { pair, sections } = sectionsOf({ Headers: headers, Body: body }, properties);
  return (
    <>
      <div className="flex items-center gap-2">
        <span className={classes('truncate font-semibold', historyStatusColor(status, error))}>
          {error ? 'Error' : `${status || '—'} ${statusText ?? ''}`}
        </span>
        <span className="whole-parts w-0 grow text-text-muted before:h-lh before:content-['']">
          {contentType}
        </span>
        {pair}
      </div>
      {error && <p className="rounded bg-error-bg p-1.5 wrap-anywhere text-error select-text">{error}</p>}
      {sections}
      {!error && sections.length === 0 && <p className="text-text-muted">No response data recorded</p>}
    </>
  );
}

/**
 * Only the selected tab can be reached with the Tab key; `moveFocusInTabList` handles the keys
 * within the list. The error boundary is keyed by the tab, so a viewer that throws leaves the tab
 * buttons usable, and a change of tab gives the panel a new try.
 */
export function CardDetails(properties: CardDetailsProps): ReactNode {
  const { view, changeView } = properties;
  return (
    <div className="border-t border-border text-xs">
      <div
        role="tablist"
        aria-label="Recorded"
        onKeyDown={moveFocusInTabList}
        className="flex border-b border-border px-1"
      >
        {(['request', 'response'] as const).map((tab) => (
          <button
            key={tab}
            type="button"
            role="tab"
            aria-selected={view.tab === tab}
            tabIndex={view.tab === tab ? 0 : -1}
            onClick={() => changeView({ tab })}
            className="-mb-px h-7 border-b-2 border-transparent px-2 font-medium tracking-wide text-text-muted uppercase -outline-offset-2 hover:text-text aria-selected:border-accent aria-selected:text-text"
          >
            {tab}
          </button>
        ))}
      </div>
      <div role="tabpanel" aria-label={view.tab} className="flex flex-col gap-1 p-2">
        <ErrorBoundary resetKey={view.tab}>
          {view.tab === 'request' ? <RequestTab {...properties} /> : <ResponseTab {...properties} />}
        </ErrorBoundary>
      </div>
    </div>
  );
}

/*
 * Draws one history entry as a card: a header with method, status, age, address, source file and
 * search chips, and the details below it once opened. The card keeps neither its view nor its
 * selection; it reports clicks through callbacks with the entry's id and is redrawn from the new
 * props. The listed entry may lack its bodies, so the card has the whole one read when it is
 * opened or searched and works from the listed one until then.
 */
import type { HistoryEntry } from '@pelmor/contract';
import {
  Check,
  Clock,
  Copy,
  FileText,
  Paperclip,
  RotateCcw,
  Square,
  SquareCheck,
  TriangleAlert,
} from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { Tip } from '../../elements/Tip';
import { useCopied } from '../../helpers/useCopied';
import { useNowTick } from '../../request-engine/panel/times';
import { copyEntryAsCurl, replayHistoryEntry } from '../entries/entryActions';
import {
  formatHistoryAge,
  formatHistoryDuration,
  formatHistorySize,
  formatHistoryTimestamp,
  historyMethodBadgeClass,
  historyRelativePath,
  historyStatusColor,
} from '../entries/formatting';
import { searchChips } from '../entries/searchEntries';
import { summariesOf } from '../entries/summariesOf';
import { CardDetails } from './CardDetails';
import type { CardView } from './CardView';
import { HighlightMatch } from './HighlightMatch';
import { SourceLink } from './SourceLink';
import { useAttachmentChanges } from './useAttachmentChanges';
import { useWholeEntry } from './useWholeEntry';

/**
 * The card is memoized and compares these by identity. The callbacks take the entry's id so that
 * one function can serve a whole list; a function or `view` object made anew at each render would
 * redraw the card each time.
 */
interface HistoryEntryCardProps {
  entry: HistoryEntry;
  /**
   * Paths are shown relative to it, and the actions resolve attachments against it.
   */
  project: string | null;
  query: string;
  /** In the project's list, the card links to its document. */
  isGlobal: boolean;
  view: CardView;
  /**
   * Gets the complete next view, not just the changed part, so the receiver can store it as it is.
   */
  onView: (id: string, view: CardView) => void;
  /** Undefined outside selection mode. */
  isSelected: boolean | undefined;
  onToggleSelect: (id: string) => void;
}

/** By text, since `URL` would encode and lower-case the references. */
const hostAndPath = (url: string): string =>
  /^[a-z][\w+.-]*:\/\/(?:[^/?#]*@)?([^?#]+)/i.exec(url)?.[1] ?? url;

/**
 * The tick hook is called in this small component and not in the card, so that a redraw it causes
 * stays within one span.
 */
function HistoryAge({ timestamp }: Pick<HistoryEntry, 'timestamp'>): ReactNode {
  useNowTick();
  return <span>{formatHistoryAge(timestamp)}</span>;
}

/**
 * Takes the entry as listed, perhaps without bodies, since both actions read the whole entry
 * themselves. The wrapper is `relative` to lie above the header's click area; without that, a
 * click here would open or close the card.
 */
function CardActions({ entry, project }: Pick<HistoryEntryCardProps, 'entry' | 'project'>): ReactNode {
  const { isCopied, copy } = useCopied();
  // Serves as tooltip and as accessible name, so both change together after a copy.
  const copyLabel = isCopied ? 'Copied!' : 'Copy as cURL';
  return (
    <span className="relative -my-1 -mr-1 ml-auto flex opacity-0 group-focus-within/card:opacity-100 group-hover/card:opacity-100">
      <Tip label="Replay">
        <IconButton label="Replay" onClick={() => replayHistoryEntry(entry, project)}>
          <RotateCcw size={13} />
        </IconButton>
      </Tip>
      <Tip label={copyLabel}>
        <IconButton label={copyLabel} onClick={() => copyEntryAsCurl(entry, project, copy)}>
          {isCopied ? <Check size={13} className="text-status-success" /> : <Copy size={13} />}
        </IconButton>
      </Tip>
    </span>
  );
}

export const HistoryEntryCard = memo(function HistoryEntryCard(properties: HistoryEntryCardProps): ReactNode {
  const { entry, project, query, isGlobal, view, onView, isSelected, onToggleSelect } = properties;
  const { meta, request } = summariesOf(entry);
  // `false` means selection mode with this card not chosen, so a test for truth would not do here.
  const isSelecting = isSelected !== undefined;
  // Matches ws, wss, grpc and grpcs in either case, and nothing longer. In the global list such an
  // entry shows "Closed" where others show a status code, though an error still comes first and
  // shows "ERR".
  const isStream = isGlobal && /^(wss?|grpcs?)$/i.test(meta.method ?? '');
  // Merges into the current view, so opening a card keeps its tab and closed sections: `{
  // isExpanded: true }` on a card left at "response" opens it at "response".
  const changeView = (changed: Partial<CardView>) => onView(entry.id, { ...view, ...changed });
  // Drawn in selection mode alone, so the empty square chosen for `undefined` does not appear.
  const Marker = isSelected ? SquareCheck : Square;
  // A query needs the bodies even while the card is closed, because the chips are worked out from
  // them. The result is undefined until they are read.
  const whole = useWholeEntry(entry, view.isExpanded || query !== '');
  // Starts from the listed entry so that the warning in the header need not wait for the bodies.
  // When the whole entry arrives as another object, the hook checks again.
  const changes = useAttachmentChanges(whole ?? entry, view.isExpanded);
  const chips = searchChips(whole ?? entry, query);
  // One line per change, such as "photo.png: missing". The tooltip keeps the line breaks through
  // `whitespace-pre-line`, and the icon uses the same text as its label.
  const changeLines = changes.map(({ attachment, status }) => `${attachment.name}: ${status}`).join('\n');

  // Stays empty for an entry without a file path, and the row then shows just its icon.
  const path = entry.filePath && (
    <HighlightMatch text={historyRelativePath(entry.filePath, project)} query={query} />
  );
  // Falsy outside the global list or without a path; the header then shows `path` as plain text.
  // The details get the same value.
  const link = isGlobal && entry.filePath && <SourceLink path={entry.filePath}>{path}</SourceLink>;

  // The header button has two roles. Outside selection mode it opens the card and carries
  // `aria-expanded`; in selection mode it toggles the choice and carries `aria-pressed`. The
  // attribute of the other role is undefined, so React leaves it out. The details wait for both
  // `isExpanded` and the whole entry, so a card just opened may show its header alone for a
  // moment.
  return (
    <article className="px-2 pb-1.5">
      <div
        className={classes('overflow-hidden rounded border', isSelected ? 'border-accent' : 'border-border')}
      >
        <div className="group/card relative flex flex-col gap-0.5 px-2 py-1.5 text-xs text-text-muted hover:bg-hover">
          {/* Its `after` covers the whole header; what is `relative` lies above that. */}
          <button
            type="button"
            title={meta.url}
            aria-expanded={isSelecting ? undefined : view.isExpanded}
            aria-pressed={isSelected}
            onClick={() =>
              isSelecting ? onToggleSelect(entry.id) : changeView({ isExpanded: !view.isExpanded })
            }
            className="text-left outline-none after:absolute after:inset-0 after:rounded-sm after:ring-accent after:ring-inset focus-visible:after:ring"
          >
            <span className="flex flex-wrap items-center gap-x-1.5">
              {isSelecting && (
                <Marker size={14} aria-hidden className={classes('shrink-0', isSelected && 'text-accent')} />
              )}
              <span className={historyMethodBadgeClass(meta.method)}>{meta.method || '—'}</span>
              <span
                className={classes(
                  'font-mono font-semibold',
                  historyStatusColor(meta.statusCode, meta.error),
                )}
              >
                {meta.error ? 'ERR' : isStream ? 'Closed' : meta.statusCode || '—'}
              </span>
              {changes.length > 0 && (
                <Tip label={<span className="whitespace-pre-line">{changeLines}</span>}>
                  <span
                    role="img"
                    aria-label={changeLines}
                    title=""
                    className="relative z-1 text-status-warning"
                  >
                    <TriangleAlert size={13} />
                  </span>
                </Tip>
              )}
              <span className="ml-auto min-w-0 text-right leading-tight *:block *:truncate">
                <HistoryAge timestamp={entry.timestamp} />
                <span>{formatHistoryTimestamp(entry.timestamp)}</span>
              </span>
            </span>
            <span className="block truncate font-mono text-sm text-text">
              <HighlightMatch text={hostAndPath(meta.url) || '—'} query={query} />
            </span>
          </button>
          <div className="flex items-center gap-1">
            <FileText size={11} aria-hidden className="shrink-0" />
            {link || <span className="truncate">{path}</span>}
            {isGlobal && request.fileAttachments && (
              <span className="ml-auto flex items-center gap-0.5">
                <Paperclip size={11} aria-label="Attachments" /> {request.fileAttachments.length}
              </span>
            )}
          </div>
          {chips.length > 0 && (
            <div className="flex flex-wrap gap-1">
              {chips.map((chip) => (
                <span key={chip} className="rounded bg-active px-1 text-accent">
                  {chip}
                </span>
              ))}
            </div>
          )}
          <div className="flex items-center gap-2 whitespace-nowrap">
            {meta.duration !== undefined && (
              <span className="flex items-center gap-1">
                <Clock size={11} aria-hidden /> {formatHistoryDuration(meta.duration)}
              </span>
            )}
            {meta.bytesContent !== undefined && <span>{formatHistorySize(meta.bytesContent)}</span>}
            <CardActions entry={entry} project={project} />
          </div>
        </div>
        {view.isExpanded && whole && (
          <CardDetails entry={whole} {...{ query, view, changeView, changes, link, isGlobal, isStream }} />
        )}
      </div>
    </article>
  );
});

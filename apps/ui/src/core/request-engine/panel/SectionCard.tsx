import { shorten } from '@pelmor/engine';
import type { LiveStatus } from '@pelmor/sdk/ui';
import { ChevronsDown, ChevronsUp, Search } from 'lucide-react';
import { type ReactNode, type RefObject, useRef } from 'react';
import { getSectionBandColor, getSectionColor } from '../../editors/pelmor/sections/sectionColors';
import { NearViewport } from '../../editors/pelmor/views/NearViewport';
import { classes } from '../../elements/classes';
import { useLiveStatuses } from '../followSection';
import type { SectionResponse } from '../stores/responseStore';
import { Age, CardButton, CardFrame, FIND_LABEL, type Fold, UrlTooltip } from './cardParts';
import { Dot, ExecutingAnew, Failure, failureState } from './PanelStates';
import { ResponseSectionActions } from './ResponseSectionActions';
import { ResponseViewer, type ResponseViewerHandle } from './ResponseViewer';
import { formatElapsed } from './times';

interface CardProps {
  tabId: string;
  isActive: boolean;
  /** Its request is under way again. */
  isRunning: boolean;
  openFind(): void;
}

interface Entry {
  sectionIndex: number;
  response: SectionResponse;
}

/** The attributes of a response document that its card shows. */
interface Summary {
  statusCode?: number;
  statusMessage?: string;
  elapsedTime?: number;
  url?: string;
  /** What is wrong in spite of the status, such as a failed assertion. */
  problem?: string;
  sectionLabel?: string;
  sectionColorIndex?: number;
  /** Of a response that goes on. */
  live?: LiveStatus;
}

function useSummary(response?: SectionResponse): Summary {
  const live = useLiveStatuses(({ statuses }) => statuses.get(response?.responseDoc));
  // A response that was saved in a document may hold anything in them.
  const attrs = Object.entries(response?.responseDoc?.attrs ?? {}).filter(
    ([, value]) => typeof value !== 'object',
  );
  return { ...Object.fromEntries(attrs), live, ...(live?.problem && { problem: live.problem }) };
}

const TONES = { success: 'bg-success', warning: 'bg-warning', error: 'bg-error', neutral: 'bg-text-muted' };

function statusColor(status = 0): string {
  if (status >= 400) return 'bg-error';
  return status >= 200 && status < 300 ? 'bg-success' : 'bg-warning';
}

const SectionLabel = ({ label, colorIndex }: { label: string; colorIndex: number }) => (
  <span
    className="max-w-max min-w-0 grow basis-[6em] truncate text-xs font-semibold tracking-[.06em] uppercase"
    style={{ color: `color-mix(in srgb, ${getSectionColor(colorIndex)} 45%, var(--fg-primary))` }}
  >
    {label}
  </span>
);

interface StatusLineProps {
  summary: Summary;
  label?: string;
  colorIndex: number;
  /** Where it is narrow, the label tells it from the others, and the time goes first. */
  isOneOfSeveral?: boolean;
  showsProblem?: boolean;
}

/** All of it or nothing, since the code says the same. `lettersBeside` are those that must have room, too. */
const StatusMessage = ({ children, lettersBeside }: { children: string; lettersBeside: number }) => (
  <span
    className="inline-block overflow-hidden align-bottom whitespace-pre"
    style={{ maxWidth: `calc((100cqw - ${0.95 * children.length + lettersBeside}ch) * 99999)` }}
  >
    {` ${children}`}
  </span>
);

/** When it is narrow, the status message goes first, then the label, then the time. */
function StatusLine({ summary, label, colorIndex, isOneOfSeveral, showsProblem }: StatusLineProps) {
  const status = shorten(
    summary.live?.text ?? [summary.statusCode, summary.statusMessage].filter(Boolean).join(' '),
  );
  const [, code = status, message] = /^(\d+) (.+)$/.exec(status) ?? [];
  const problem = showsProblem && summary.problem;
  const lettersBeside = 7 + (isOneOfSeveral ? 9 : 0) + (problem ? 6 : 0);
  return (
    <UrlTooltip url={summary.url}>
      <Dot color={summary.live ? TONES[summary.live.tone] : statusColor(summary.statusCode)} />
      <span className="whole-parts items-center gap-x-2 leading-5">
        <span
          className={classes(
            'h-5 overflow-hidden font-semibold whitespace-normal',
            isOneOfSeveral ? 'max-w-[max(8ch,100%-3rem)]' : 'max-w-full',
          )}
        >
          {code}
          {message && <StatusMessage lettersBeside={lettersBeside}>{message}</StatusMessage>}
        </span>
        {typeof summary.elapsedTime === 'number' && (
          <span className={classes('text-sm text-text-muted', isOneOfSeveral && '@max-[260px]:order-last')}>
            {formatElapsed(summary.elapsedTime)}
          </span>
        )}
        {label && <SectionLabel label={label} colorIndex={colorIndex} />}
      </span>
      {problem && <span className="shrink-0 text-sm font-medium text-error">{problem}</span>}
    </UrlTooltip>
  );
}

const NodeButtons = ({ viewer }: { viewer: RefObject<ResponseViewerHandle | null> }) => (
  <>
    <CardButton label="Expand all nodes" icon={ChevronsDown} onClick={() => viewer.current?.expandAll()} />
    <CardButton label="Collapse all nodes" icon={ChevronsUp} onClick={() => viewer.current?.collapseAll()} />
  </>
);

/** A tab's only response. It is there without one, too, so that its editor needn't be made anew for each request. */
export function SingleResponse({
  tabId,
  isActive,
  isRunning,
  openFind,
  sectionIndex = 0,
  response,
}: CardProps & Partial<Entry>): ReactNode {
  const viewer = useRef<ResponseViewerHandle>(null);
  const summary = useSummary(response);
  const colorIndex = summary.sectionColorIndex ?? 0;
  return (
    <CardFrame
      band={sectionIndex > 0 || summary.sectionLabel ? getSectionBandColor(colorIndex) : undefined}
      summary={
        isRunning ? (
          <div role="status">
            <ExecutingAnew tabId={tabId} />
          </div>
        ) : (
          <StatusLine summary={summary} label={summary.sectionLabel} colorIndex={colorIndex} />
        )
      }
      actions={
        <>
          <Age timestamp={isRunning ? undefined : response?.timestamp} />
          <ResponseSectionActions
            tabId={tabId}
            sectionIndex={sectionIndex}
            separatorUid={response?.separatorUid}
            showJump={false}
          />
          <CardButton label={FIND_LABEL} icon={Search} onClick={openFind} />
          <NodeButtons viewer={viewer} />
        </>
      }
    >
      <ResponseViewer
        ref={viewer}
        tabId={tabId}
        isActive={isActive}
        content={response?.responseDoc ?? null}
        keepsScroll
      />
    </CardFrame>
  );
}

/** About that of a small response. */
const VIEWER_HEIGHT = 400;

export function SectionCard(card: CardProps & Entry & { fold: Fold; showJump: boolean }): ReactNode {
  const { tabId, isActive, isRunning, openFind, sectionIndex, response, fold, showJump } = card;
  const viewer = useRef<ResponseViewerHandle>(null);
  const { responseDoc, error } = response;
  const summary = useSummary(response);
  const failed = failureState(error, 'Error');
  const colorIndex = summary.sectionColorIndex ?? response.sectionColorIndex ?? sectionIndex;
  const label = summary.sectionLabel || response.sectionLabel;
  return (
    <CardFrame
      band={getSectionBandColor(colorIndex)}
      fold={fold}
      summary={
        responseDoc && !isRunning ? (
          <StatusLine
            summary={summary}
            label={label || 'Request'}
            colorIndex={colorIndex}
            isOneOfSeveral
            showsProblem={!fold.isOpen}
          />
        ) : (
          <>
            {isRunning ? (
              <ExecutingAnew tabId={tabId} />
            ) : (
              <>
                <Dot color={failed.color} />
                <span className="font-semibold">{failed.text}</span>
              </>
            )}
            <SectionLabel
              label={label || `Request ${Math.floor(sectionIndex) + 1}`}
              colorIndex={colorIndex}
            />
          </>
        )
      }
      actions={
        <>
          <Age timestamp={isRunning ? undefined : response.timestamp} />
          <ResponseSectionActions
            tabId={tabId}
            sectionIndex={sectionIndex}
            separatorUid={response.separatorUid}
            showJump={showJump}
          />
          {responseDoc && fold.isOpen && (
            <>
              <CardButton label="Find in this response" icon={Search} onClick={openFind} />
              <NodeButtons viewer={viewer} />
            </>
          )}
        </>
      }
    >
      {responseDoc ? (
        <NearViewport height={VIEWER_HEIGHT}>
          <ResponseViewer ref={viewer} tabId={tabId} isActive={isActive} content={responseDoc} />
        </NearViewport>
      ) : (
        <div className="border-b border-border p-4">
          <Failure error={error ?? ''} />
        </div>
      )}
    </CardFrame>
  );
}

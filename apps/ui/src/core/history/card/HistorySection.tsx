/*
 * Draws one collapsible part of a request or response, either a text or a list of headers, with a
 * button that copies it. The type of `content` decides the title, the layout and the copied text.
 * Whether the section is open is the parent's state: a click just calls `onToggle`, and the
 * section changes when `open` comes back changed.
 */
import type { HeaderEntry } from '@pelmor/contract';
import { Check, ChevronDown, ChevronRight, Copy } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '../../elements/Button';
import { classes } from '../../elements/classes';
import { Tip } from '../../elements/Tip';
import { useCopied } from '../../helpers/useCopied';
import { HighlightMatch } from './HighlightMatch';

interface HistorySectionProps {
  label: string;
  /**
   * A string is shown as a scrolling block, a list as a grid of names and values with its length
   * in the title, as "Headers (3)".
   */
  content: string | HeaderEntry[];
  query: string;
  open: boolean;
  onToggle: () => void;
  /** Otherwise the button shows on hover and focus. */
  alwaysShowsCopy: boolean;
}

export function HistorySection({
  label,
  content,
  query,
  open,
  onToggle,
  alwaysShowsCopy,
}: HistorySectionProps): ReactNode {
  const { isCopied, copy } = useCopied();
  // As a constant, this lets TypeScript narrow `content` wherever `isText` is tested. That works
  // as long as `content` is not reassigned.
  const isText = typeof content === 'string';
  // Built from the full content, so copying works on a closed section too. Headers become one line
  // each, as "Accept: text/html", and repeated names stay separate lines.
  const copyValue = isText ? content : content.map(({ key, value }) => `${key}: ${value}`).join('\n');
  const Chevron = open ? ChevronDown : ChevronRight;
  return (
    <div>
      <div className="group/section flex items-center">
        <button
          type="button"
          aria-expanded={open}
          onClick={onToggle}
          className="flex h-6 flex-1 items-center gap-1 font-medium text-text-muted hover:text-text"
        >
          <Chevron size={12} aria-hidden />
          {isText ? label : `${label} (${content.length})`}
        </button>
        <Tip label={isCopied ? 'Copied!' : 'Copy'}>
          <IconButton
            label={isCopied ? 'Copied!' : `Copy ${label}`}
            onClick={() => copy(copyValue)}
            className={classes(
              'group-focus-within/section:opacity-100 group-hover/section:opacity-100',
              alwaysShowsCopy ? 'opacity-60' : 'opacity-0',
            )}
          >
            {isCopied ? <Check size={12} className="text-status-success" /> : <Copy size={12} />}
          </IconButton>
        </Tip>
      </div>
      {open && isText && (
        <pre className="max-h-[280px] overflow-y-auto rounded bg-editor p-1.5 font-mono wrap-anywhere whitespace-pre-wrap select-text">
          <HighlightMatch text={content} query={query} />
        </pre>
      )}
      {open && !isText && (
        <dl className="rounded bg-editor p-1.5 font-mono wrap-anywhere select-text">
          {content.map(({ key, value }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: names repeat, and the list never changes
            <div key={index} className="grid grid-cols-[2fr_3fr] gap-2">
              <dt className="text-text-muted">
                <HighlightMatch text={key} query={query} />
              </dt>
              <dd>
                <HighlightMatch text={value} query={query} />
              </dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}

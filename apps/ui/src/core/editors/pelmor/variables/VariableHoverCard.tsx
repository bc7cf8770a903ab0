import { shorten } from '@pelmor/engine';
import { Check, Copy } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { IconButton } from '../../../elements/Button';

const GAP = 8;
const HIDE_DELAY_MS = 200;
const COPIED_MS = 1500;
const MARK = '[data-variable][data-variable-type][data-var-value]';

interface CardProps {
  name: string;
  value: string;
  anchor: DOMRect;
}

function Card({ name, value, anchor }: CardProps): ReactNode {
  const card = useRef<HTMLDivElement>(null);
  const [isCopied, setIsCopied] = useState(false);
  useLayoutEffect(() => {
    if (!card.current) return;
    const { offsetWidth, offsetHeight, style } = card.current;
    const above = anchor.top - offsetHeight - GAP;
    style.top = `${above > GAP ? above : anchor.bottom + GAP}px`;
    style.left = `${Math.max(GAP, Math.min(anchor.left, window.innerWidth - offsetWidth - GAP))}px`;
  }, [anchor]);
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);
  const copy = () =>
    navigator.clipboard.writeText(value).then(
      () => setIsCopied(true),
      () => setIsCopied(false),
    );
  return (
    <div
      ref={card}
      role="tooltip"
      className="fixed z-[1000] w-[220px] max-w-[calc(100vw-16px)] overflow-hidden rounded-md border border-(--ui-line) bg-(--ui-panel-bg) font-mono text-sm text-(--editor-fg) shadow-lg"
    >
      <div className="flex h-8 items-center justify-between border-b border-(--ui-line) bg-(--ui-bg) pr-1 pl-2">
        <span className="max-w-40 truncate rounded-[3px] bg-(--ui-selection-normal) px-1.5">{name}</span>
        {/* The editor keeps the focus. */}
        <IconButton
          label="Copy value"
          title="Copy value"
          onMouseDown={(event) => event.preventDefault()}
          onClick={copy}
        >
          {isCopied ? <Check size={14} className="text-(--success)" /> : <Copy size={14} />}
        </IconButton>
      </div>
      <div className="max-h-[120px] overflow-y-auto px-2 py-1.5 wrap-anywhere whitespace-pre-wrap select-text">
        {shorten(value) || '—'}
      </div>
    </div>
  );
}

let shown: { host: HTMLElement; root: Root } | null = null;
let hideTimer: ReturnType<typeof setTimeout> | undefined;

const isInCard = ({ target }: Event) => target instanceof Node && Boolean(shown?.host.contains(target));

function hide(): void {
  clearTimeout(hideTimer);
  shown?.root.unmount();
  shown?.host.remove();
  shown = null;
}

function show(mark: HTMLElement): void {
  if (!shown) {
    const host = document.body.appendChild(document.createElement('div'));
    shown = { host, root: createRoot(host) };
  }
  const { variable = '', varValue = '' } = mark.dataset;
  shown.root.render(
    <Card key={variable} name={variable} value={varValue} anchor={mark.getBoundingClientRect()} />,
  );
}

function enter(event: MouseEvent): void {
  const mark = event.target instanceof Element ? event.target.closest<HTMLElement>(MARK) : null;
  if (mark || isInCard(event)) clearTimeout(hideTimer);
  // Not while text is being selected.
  if (mark && event.buttons === 0) show(mark);
}

/** The delay lets the pointer cross the gap to the card. */
function leave(): void {
  if (!shown) return;
  clearTimeout(hideTimer);
  hideTimer = setTimeout(hide, HIDE_DELAY_MS);
}

function hideUnlessInCard(event: Event): void {
  if (!isInCard(event)) hide();
}

/** Shows the value of any marked variable of the page that the pointer rests on. */
export function installVariableHoverCard(): void {
  document.addEventListener('mouseover', enter);
  document.addEventListener('mouseout', leave);
  // Typing may take the variable away under the pointer, which then never leaves it.
  for (const type of ['scroll', 'beforeinput']) window.addEventListener(type, hideUnlessInCard, true);
}

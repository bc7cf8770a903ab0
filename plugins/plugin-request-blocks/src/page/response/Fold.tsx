import { NodeViewWrapper, type ReactNodeViewProps } from '@tiptap/react';
import { ChevronDown, ChevronRight, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { context } from '../pluginContext';

interface FoldProps {
  view: ReactNodeViewProps;
  title: string;
  /** What is inside, at the right of the bar. */
  summary?: ReactNode;
  /** In the bar while it is open. */
  controls?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** One part of a response: a bar that opens and closes what is below it. */
export function Fold({
  view: { editor, node, getPos },
  title,
  summary,
  controls,
  className = '',
  children,
}: FoldProps): ReactNode {
  const { openNodes, parentPos } = context.ui.hooks.useParentResponseDoc(editor, getPos);
  const { name } = node.type;
  const isOpen = openNodes.includes(name);
  const toggle = () => {
    if (parentPos === null) return;
    const open = isOpen ? openNodes.filter((other) => other !== name) : [...openNodes, name];
    const { tr } = editor.state;
    tr.setNodeAttribute(parentPos, 'openNodes', open).setNodeAttribute(
      parentPos,
      'activeNode',
      open.at(-1) ?? null,
    );
    editor.view.dispatch(tr.setMeta('addToHistory', false));
  };
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <NodeViewWrapper role="group" aria-label={title} className={`font-sans text-ui leading-5 ${className}`}>
      <div className="header-bar relative flex h-8 shrink-0 items-center gap-1 border-b border-border bg-panel pr-3 whitespace-nowrap select-none hover:bg-hover">
        {/* Its `after` spreads it over the whole bar, below the controls. */}
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={toggle}
          className="flex h-full flex-1 cursor-pointer items-center gap-1.5 pl-2 font-medium outline-none after:absolute after:inset-0 after:-outline-offset-1 after:outline-accent focus-visible:after:outline"
        >
          <Chevron size={14} className="text-text-muted" />
          {title}
        </button>
        {isOpen && controls && <div className="relative flex shrink-0 items-center gap-0.5">{controls}</div>}
        <span className="truncate text-sm text-text-muted">{summary}</span>
      </div>
      {isOpen && <div className="border-b border-border">{children}</div>}
    </NodeViewWrapper>
  );
}

const barButton = 'flex h-6 items-center justify-center rounded text-sm hover:bg-hover hover:text-text';

export const BarButton = ({
  children,
  isChosen,
  onClick,
}: {
  children: string;
  isChosen?: boolean;
  onClick(): void;
}): ReactNode => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={onClick}
    className={`${barButton} px-1.5 ${isChosen ? 'bg-active text-text' : 'text-text-muted'}`}
  >
    {children}
  </button>
);

export function BarIconButton({
  label,
  icon: Icon,
  onClick,
}: {
  label: string;
  icon: LucideIcon;
  onClick(): void;
}): ReactNode {
  const { Tip } = context.ui.components;
  return (
    <Tip label={label} side="bottom">
      <button
        type="button"
        aria-label={label}
        onClick={onClick}
        className={`${barButton} w-6 text-text-muted`}
      >
        <Icon size={13} />
      </button>
    </Tip>
  );
}

export const Note = ({ children }: { children: ReactNode }): ReactNode => (
  <div className="px-3 py-2 text-sm text-text-muted">{children}</div>
);

/*
 * Draws one block of the outline as a button with an icon, a label, an optional count of rows and
 * an optional preview. Label and icon come from the plugin registry first, then from a table of
 * core types, and at last from the block's type itself. A click sends the block's document
 * position as a window event.
 */
import {
  Box,
  File,
  Image,
  Link,
  List,
  ListOrdered,
  type LucideIcon,
  Minus,
  Table,
  Variable,
} from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { getBlockOutlineMeta } from '../../../../plugins/blockRegistries';
import { NamedIcon } from '../../../elements/NamedIcon';
import type { OutlineBlock } from './buildOutline';

const OUTLINE_BLOCK_FALLBACKS: Record<string, { label: string; icon: LucideIcon }> = {
  bulletList: { label: 'List', icon: List },
  orderedList: { label: 'Numbered List', icon: ListOrdered },
  horizontalRule: { label: 'Divider', icon: Minus },
  linkedBlock: { label: 'Linked Block', icon: Link },
  linkedFile: { label: 'Linked File', icon: File },
  variableCapture: { label: 'Variables', icon: Variable },
  image: { label: 'Image', icon: Image },
  table: { label: 'Table', icon: Table },
};

/**
 * The position is the one found when the outline was built, so it is as recent as the last
 * refresh.
 */
const scrollToBlock = (pos: number) =>
  window.dispatchEvent(new CustomEvent('pelmor:scroll-to-block-pos', { detail: { pos } }));

/**
 * The block's fields are passed as separate props, all of them strings or numbers, so `memo` can
 * compare them by value. A rebuilt outline then redraws only the rows that differ.
 */
export const OutlineBlockRow = memo(function OutlineBlockRow(block: OutlineBlock): ReactNode {
  const { type, pos, preview, rowCount = 0 } = block;
  // The first source found is taken whole, not merged with the next: a registered type without a
  // label shows its type name, even if the table below the registry has a label for it. A type
  // known to neither, say `foo`, gets the label `foo` and a box.
  const { label = type, icon: Icon = Box } = getBlockOutlineMeta(type) ?? OUTLINE_BLOCK_FALLBACKS[type] ?? {};
  return (
    <button
      type="button"
      className="flex w-full gap-2 py-0.75 pr-2 pl-5 text-left hover:bg-hover"
      onClick={() => scrollToBlock(pos)}
    >
      <span className="flex h-4.5 shrink-0 items-center text-text-muted">
        {typeof Icon === 'string' ? (
          <NamedIcon name={Icon} fallback={<Box size={14} />} />
        ) : (
          <Icon size={14} />
        )}
      </span>
      <span className="min-w-0">
        <span className="flex items-center gap-1.5">
          <span className="truncate">{label}</span>
          {rowCount > 0 && (
            <span className="rounded-[3px] bg-line px-1 text-2xs text-text-muted">{rowCount}</span>
          )}
        </span>
        {preview && <span className="block truncate text-xs text-text-muted">{preview}</span>}
      </span>
    </button>
  );
});

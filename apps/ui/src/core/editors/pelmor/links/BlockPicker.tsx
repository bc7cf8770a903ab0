import type { BlockNode } from '@pelmor/contract';
import { useQuery } from '@tanstack/react-query';
import type { Editor } from '@tiptap/core';
import { Box, ChevronRight, FileInput, FileText, Rows3 } from 'lucide-react';
import { type ReactNode, type Ref, useImperativeHandle, useMemo, useRef, useState } from 'react';
import { classes } from '../../../elements/classes';
import { fileName } from '../../../helpers/paths';
import { useActiveProject } from '../../../project/useAppState';
import type { SuggestionKeys } from '../suggestions/SuggestionPopup';
import { useSuggestionRows } from '../suggestions/useSuggestionRows';
import { BlockPreview } from './BlockPreview';
import { type BlockEntry, blockName, linksToBlocks, listBlockEntries, nodesForEntry } from './linkChoices';
import { blocksOfSource, linkedSourceQuery } from './linkedSource';
import { isMultiSelectKey, pickerClasses, toggled } from './pickerParts';

interface BlockPickerProps {
  editor: Editor;
  /** The document's path in the project, with a leading "/". */
  file: string;
  insert(nodes: BlockNode[]): void;
  onBack(): void;
  ref: Ref<SuggestionKeys>;
}

const NO_BLOCKS: BlockNode[] = [];
const blocksOf = (entry?: BlockEntry): BlockNode[] =>
  entry?.kind === 'block' ? [entry.block] : entry?.kind === 'section' ? entry.blocks : [];

function EntryLabel({ entry }: { entry: BlockEntry }): ReactNode {
  if (entry.kind === 'section') {
    return (
      <span className="flex flex-1 justify-between text-xs font-semibold tracking-[.06em] text-text-muted uppercase">
        {entry.label} <span>{entry.blocks.length}</span>
      </span>
    );
  }
  const [Icon, label] =
    entry.kind === 'file'
      ? [FileInput, 'Import entire file']
      : entry.kind === 'block'
        ? [Box, blockName(entry.block)]
        : [Rows3, entry.label];
  return (
    <>
      <Icon size={14} className={classes('shrink-0 text-text-muted', entry.kind === 'block' && 'ml-3')} />
      <span className="truncate">{label}</span>
    </>
  );
}

/** The sections and blocks of one document, with a preview. */
export function BlockPicker({ editor, file, insert, onBack, ref }: BlockPickerProps): ReactNode {
  const { data, error } = useQuery(linkedSourceQuery(useActiveProject(), file));
  const nodes = data ? blocksOfSource(data, editor.schema) : NO_BLOCKS;
  const entries = useMemo(() => (data ? listBlockEntries(nodes) : []), [data, nodes]);
  const [selected, setSelected] = useState<BlockNode[]>([]);

  const choose = (index: number) => {
    const entry = entries[index];
    if (selected.length > 0) insert(linksToBlocks(selected, file));
    else if (entry) insert(nodesForEntry(entry, nodes, file));
    return true;
  };
  const rowKeys = useRef<SuggestionKeys>(null);
  const rowProperties = useSuggestionRows(rowKeys, file, Math.max(entries.length, 1), choose);
  const { active } = rowProperties;
  const [first] = blocksOf(entries[active]);
  const previewed = useMemo(() => first && [first], [first]);

  useImperativeHandle(ref, () => ({
    onKeyDown(event) {
      if (event.key === 'ArrowLeft') onBack();
      else if (isMultiSelectKey(event)) setSelected(toggled(selected, blocksOf(entries[active])));
      else return rowKeys.current?.onKeyDown(event) ?? false;
      return true;
    },
  }));

  return (
    <div className={classes(pickerClasses.box, 'max-h-[min(460px,var(--popup-max-height,460px))] w-180')}>
      <div className={pickerClasses.header}>
        <FileText size={14} className="text-text-muted" />
        <span className="truncate">{fileName(file)}</span>
        <ChevronRight size={14} className="text-text-muted" />
        Blocks
      </div>
      <div className="flex min-h-24">
        <div
          role="listbox"
          aria-label="Blocks"
          className="w-52 shrink-0 overflow-y-auto border-r border-border p-1"
        >
          {entries.map((entry, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: an option; its keys come from the editor
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: entries have no identity but their place
              key={index}
              className={classes(
                pickerClasses.row,
                entry.kind === 'block' && selected.includes(entry.block) && pickerClasses.selected,
              )}
              {...rowProperties(index)}
              onClick={() => (index === active ? choose(index) : rowProperties.highlight(index))}
            >
              <EntryLabel entry={entry} />
            </div>
          ))}
          {entries.length === 0 && (
            <p className={pickerClasses.notice}>
              {error?.message ?? (data ? 'No blocks found' : 'Loading ...')}
            </p>
          )}
        </div>
        <div inert className="min-w-0 flex-1 overflow-hidden bg-bg p-3">
          {previewed ? (
            <BlockPreview blocks={previewed} source={editor.storage.source} />
          ) : (
            <p className="flex h-full items-center justify-center text-text-muted">
              Select a block to preview
            </p>
          )}
        </div>
      </div>
      <div className={pickerClasses.footer}>
        <button type="button" className="hover:text-text" onClick={onBack}>
          ← back to files
        </button>
      </div>
    </div>
  );
}

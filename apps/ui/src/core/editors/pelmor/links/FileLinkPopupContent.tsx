import type { BlockNode } from '@pelmor/contract';
import { FilePlus, Link2, LoaderCircle } from 'lucide-react';
import { type ReactNode, useImperativeHandle, useRef, useState } from 'react';
import { classes } from '../../../elements/classes';
import { renderFileTreeIcon } from '../../../elements/FileIcon';
import { highlightFragments } from '../../../elements/highlightFragments';
import { type ListedFile, useFileList } from '../../../file-system/useFileList';
import { fileName, parentFolder } from '../../../helpers/paths';
import { useActiveProject } from '../../../project/useAppState';
import { placeToType } from '../schema/placeToType';
import type { SuggestionKeys } from '../suggestions/SuggestionPopup';
import type { SuggestionListProps } from '../suggestions/suggestionPlugin';
import { useSuggestionRows } from '../suggestions/useSuggestionRows';
import { BlockPicker } from './BlockPicker';
import { chooseFile } from './chooseFile';
import type { FileLinkAttrs } from './openFileLink';
import { isMultiSelectKey, pickerClasses, toggled } from './pickerParts';

interface PopupProps extends SuggestionListProps {
  insert(nodes: BlockNode[]): void;
}

const chips = (links: FileLinkAttrs[]): BlockNode[] =>
  links.flatMap(({ filePath, isExternal = false }) => [
    { type: 'fileLink', attrs: { filePath, filename: fileName(filePath ?? ''), isExternal } },
    { type: 'text', text: ' ' },
  ]);

/** The dialog takes the focus, which ends the suggestion: so its range is remembered here. */
async function linkChosenFile({ editor, range }: PopupProps): Promise<void> {
  const { doc } = editor.state;
  const file = await chooseFile();
  if (!file || editor.isDestroyed) return;
  const nodes = chips([file]);
  editor
    .chain()
    .focus()
    .insertContentAt(editor.state.doc === doc ? range : editor.state.selection, nodes)
    .run();
}

const Spinner = (): ReactNode => <LoaderCircle size={13} className="animate-spin" />;
const isDocument = (file?: ListedFile): file is ListedFile => Boolean(file?.name.endsWith('.pelm'));

/** The link picker: the project's files, and behind a document its blocks. */
export function FileLinkPopupContent(properties: PopupProps): ReactNode {
  const { editor, range, query, insert, ref } = properties;
  const project = useActiveProject();
  const { files, problem, isLoading, listNow } = useFileList(project, editor.storage.source ?? null, query);
  const [view, setView] = useState<{ query: string; picked?: ListedFile; selected: string[] }>({
    query,
    selected: [],
  });
  if (view.query !== query) setView({ query, selected: [] });
  const { picked, selected } = view;
  const $from = editor.state.doc.resolve(range.from);
  const isInCell = $from.depth > 1 && /^table(Cell|Header)$/.test($from.node(-1).type.name);

  /** The rows on screen may still be those of an earlier query. */
  const withFile = (index: number, act: (file?: ListedFile) => void) => {
    if (isLoading) void listNow(query).then(([best]) => act(best));
    else act(files[index]);
    return true;
  };
  const link = (file?: ListedFile) => file && insert(chips([file]));
  const listKeys = useRef<SuggestionKeys>(null);
  const blockKeys = useRef<SuggestionKeys>(null);
  const rowProperties = useSuggestionRows(listKeys, query, Math.max(files.length, 1), (index) => {
    if (selected.length === 0) return withFile(index, link);
    insert(chips(selected.map((filePath) => ({ filePath }))));
    return true;
  });
  const { active } = rowProperties;

  useImperativeHandle(ref, () => ({
    onKeyDown(event) {
      if (picked) return blockKeys.current?.onKeyDown(event) ?? false;
      const file = files[active];
      if (isMultiSelectKey(event)) {
        if (file) setView({ query, selected: toggled(selected, [file.filePath]) });
        return true;
      }
      const opens =
        event.key === 'ArrowRight'
          ? isLoading || isDocument(file)
          : event.key === ' ' && !isLoading && isDocument(file);
      if (opens && !isInCell)
        return withFile(
          active,
          (found) => isDocument(found) && setView({ query, picked: found, selected: [] }),
        );
      if (files.length === 0 && event.key.startsWith('Arrow')) return false;
      return listKeys.current?.onKeyDown(event) ?? false;
    },
  }));

  if (picked) {
    const back = () => setView({ query, selected: [] });
    return (
      <BlockPicker
        ref={blockKeys}
        editor={editor}
        file={`/${picked.filePath}`}
        insert={(blocks) => insert([...blocks, placeToType(editor.schema).toJSON()])}
        onBack={back}
      />
    );
  }
  return (
    <div className={classes(pickerClasses.box, 'max-h-[min(420px,var(--popup-max-height,420px))] w-120')}>
      <div className={pickerClasses.header}>
        <Link2 size={14} className="text-text-muted" />
        Link File or Block
        <button
          type="button"
          className="ml-auto flex h-6 items-center gap-1.5 rounded px-1.5 font-normal text-text-muted hover:bg-hover hover:text-text"
          onClick={() => void linkChosenFile(properties)}
        >
          <FilePlus size={14} />
          Add new file
        </button>
      </div>
      <div role="listbox" aria-label="Files" className="min-h-0 overflow-y-auto p-1">
        {files.map((file, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: an option; its keys come from the editor
          <div
            key={file.path}
            className={classes(pickerClasses.row, selected.includes(file.filePath) && pickerClasses.selected)}
            {...rowProperties(index)}
            onClick={() => link(file)}
          >
            {renderFileTreeIcon(file.name)}
            <span className="max-w-3/4 shrink-0 truncate">
              {highlightFragments(file.name, file.filenameFragments)}
            </span>
            <span title={parentFolder(file.filePath)} className="truncate text-sm text-text-muted">
              {highlightFragments(parentFolder(file.filePath), file.pathFragments)}
            </span>
          </div>
        ))}
        {(isLoading || files.length === 0) && (
          <p className={pickerClasses.notice}>
            {isLoading && <Spinner />}
            {isLoading
              ? files.length > 0
                ? 'Searching deeper…'
                : 'Loading ...'
              : (problem ?? 'No files found')}
          </p>
        )}
      </div>
      <div className={pickerClasses.footer}>
        <span>↵ link file{!isInCell && ' • → or Space see blocks'}</span>
        <span>Shift+↵ multi-select</span>
      </div>
    </div>
  );
}

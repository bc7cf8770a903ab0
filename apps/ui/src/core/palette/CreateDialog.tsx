/*
 * Asks for a path and creates a file or folder there. The folder part of the text decides which
 * subfolders are queried, and from these comes a suggestion that shows behind the field and is
 * taken over by Tab. Enter runs the mutation: success closes the overlay, while an error stays
 * below the field until the text changes.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { FilePlus, FilePlus2, FolderPlus } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useId, useState } from 'react';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';
import { classes } from '../elements/classes';
import { KeyCombo } from '../elements/KeyCombo';
import { closeOverlay } from '../elements/lateOverlay';
import { Overlay, OverlayProblem, overlayFieldClasses } from '../elements/Overlay';
import { leavePaletteFor } from './closePalette';
import { createAtPath } from './createAtPath';
import { folderPart, suggestFolder } from './typedPath';
import type { CreatedKind } from './usePaletteStore';

const FILE_LABEL = 'File path (Tab to autocomplete folders)';
/**
 * The hints end with a space, because the footer puts "Press" right after them.
 */
const WORDS = {
  pelm: {
    Icon: FilePlus2,
    title: 'Create New Pelmor File',
    label: FILE_LABEL,
    placeholder: 'folder/subfolder/filename',
    hint: (
      <>
        Will auto-add <code className="font-mono text-text">.pelm</code> extension.{' '}
      </>
    ),
  },
  any: {
    Icon: FilePlus,
    title: 'Create New File',
    label: `${FILE_LABEL} - Extension required`,
    placeholder: 'folder/subfolder/filename.ext',
    hint: 'Must include file extension. ',
  },
  folder: {
    Icon: FolderPlus,
    title: 'Create New Folder',
    label: 'Folder path (Tab to autocomplete parent folders)',
    placeholder: 'parentfolder/newfoldername',
    hint: null,
  },
};

const explain = ({ message }: Error): string =>
  message === 'Invalid name' ? 'Invalid name: leave out < > : " | ? and *.' : message;

export function CreateDialog({ kind, project }: { kind: CreatedKind; project: string | null }): ReactNode {
  const { Icon, title, label, placeholder, hint } = WORDS[kind];
  const id = useId();
  const [text, setText] = useState('');
  // The suggestion is laid out from the field's left edge. Once a long text scrolls sideways, the
  // two would no longer line up, so the suggestion is hidden.
  const [isScrolled, setIsScrolled] = useState(false);
  const prefix = folderPart(text);
  const { data: folders = [] } = useQuery({
    queryKey: cacheKeys.subfolders(project, prefix),
    queryFn: () => bridge.listDirs(prefix || undefined),
    refetchInterval: false,
  });
  // With "AP" typed and "api/" suggested, only "i/" is drawn after the typed text, but Tab
  // replaces the whole text and so corrects the case too.
  const suggestion = suggestFolder(text, folders, kind);
  const {
    mutateAsync: create,
    isPending,
    error,
    reset,
  } = useMutation({
    mutationFn: () => createAtPath(project, text, kind),
  });

  const press = (event: KeyboardEvent) => {
    // Keys pressed during a composition belong to the input method, where Enter confirms a
    // candidate.
    if (event.nativeEvent.isComposing || (event.key !== 'Tab' && event.key !== 'Enter')) return;
    // Tab would otherwise move the focus out of the field, even when there is nothing to complete.
    event.preventDefault();
    event.stopPropagation();
    if (event.key === 'Tab') setText(suggestion ?? text);
    else if (text.trim() && !isPending) {
      // The mutation's error already shows below the field, so here a failure only becomes false,
      // which keeps the dialog open for another try.
      const created = create().catch(() => false);
      // A folder opens no tab, so closing is enough. A file goes through leavePaletteFor, which
      // also clears the query and focuses the main panel.
      if (kind === 'folder') void created.then((isCreated) => isCreated && closeOverlay());
      else void leavePaletteFor(() => created);
    }
  };
  const footer = (
    <p>
      {hint}Press <KeyCombo keys="Tab" size="sm" /> to autocomplete, <KeyCombo keys="Enter" size="sm" /> to
      create, <KeyCombo keys="ESC" size="sm" /> to cancel
    </p>
  );
  return (
    <Overlay
      icon={<Icon size={14} className="shrink-0" />}
      title={title}
      footer={footer}
      onClose={closeOverlay}
    >
      <label htmlFor={id} className="px-3 pt-2 text-xs text-text-muted">
        {label}
      </label>
      <div className="relative shrink-0 font-mono">
        {suggestion && !isScrolled && (
          <p
            aria-hidden
            className="pointer-events-none absolute inset-0 flex items-center overflow-hidden px-3 whitespace-pre"
          >
            <span className="invisible">{text}</span>
            <span className="text-text-muted">{suggestion.slice(text.length)}</span>
          </p>
        )}
        <input
          id={id}
          placeholder={placeholder}
          autoComplete="off"
          spellCheck={false}
          aria-invalid={error !== null}
          value={text}
          className={classes(overlayFieldClasses, 'block')}
          onChange={({ target }) => {
            setText(target.value);
            // The error is about the text that was tried, so the first edit removes it.
            if (error) reset();
          }}
          onScroll={({ currentTarget }) => setIsScrolled(currentTarget.scrollLeft > 0)}
          onKeyDown={press}
        />
      </div>
      {error && <OverlayProblem>Nothing was created. {explain(error)}</OverlayProblem>}
    </Overlay>
  );
}

/*
 * Draws find in files: the find and replace fields, the file and folder filters and the results.
 * Field values come from useFileSearch and each edit goes back through its change function, while
 * progress and matches come from the results store. Each request to open the view focuses the find
 * field, and closing clears the query and returns the focus to the main panel. Escape is handled
 * inside the view, the Alt keys on the window while it is shown.
 */
import { meaningOf } from '@pelmor/shell/accelerators';
import { type KeyboardEvent, type ReactNode, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { ProgressBar } from '../elements/ProgressBar';
import { FindReplaceWidget } from '../find-bar/FindReplaceWidget';
import { isValidRegex } from '../find-bar/regexTokens';
import { useSearchPanelStore } from '../find-bar/useSearchPanelStore';
import { focusMainPanel } from '../focus/focusMainPanel';
import { focusTabContent } from '../focus/useTabFocusStore';
import { isMac } from '../helpers/isMac';
import { useShownSidebarTabs } from '../sidebar/useShownSidebarTabs';
import { FileSearchResults } from './FileSearchResults';
import { FilterInput, FilterToggle } from './FilterInput';
import { replaceInFiles, useSearchResults } from './searchResults';
import { type SearchFields, useFileSearch } from './useFileSearch';

const DEFAULT_FILE_MASKS = ['*.pelm', '*.yaml', '*.json', '*.sh'];

/**
 * The names of the boolean fields. A field of another type maps to never and drops out of the
 * union, so matchCase can be toggled and rawQuery can't.
 */
type Switch = {
  [Name in keyof SearchFields]: SearchFields[Name] extends boolean ? Name : never;
}[keyof SearchFields];

const ALT_KEYS: Record<string, Switch> = {
  f: 'fileMaskEnabled',
  d: 'dirMaskEnabled',
  '.': 'includeHidden',
  // With ⌥ it types another character.
  Period: 'includeHidden',
};
/** Editors and shells have a use for these keys. */
const KEEPS_ALT_KEYS = '[contenteditable=true], .xterm';
const ALT = isMac ? '⌥' : 'Alt+';

/** Find and replace in the files of the project. */
export function SearchView(): ReactNode {
  const { fields, change, searchAgain, dirSuggestions, isSettled } = useFileSearch();
  // The selector makes a new object each time. useShallow compares its two values instead, so the
  // view isn't drawn again for each batch of matches that leaves both as they were.
  const { isBusy, hasResults } = useSearchResults(
    useShallow(({ isSearching, isReplacing, searchResults }) => ({
      isBusy: isSearching || isReplacing,
      hasResults: searchResults.length > 0,
    })),
  );
  const findInputRef = useRef<HTMLTextAreaElement>(null);
  const openTick = useSearchPanelStore((store) => store.openTick);
  const { showsSearch } = useShownSidebarTabs('left');
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request to open it takes the focus again
  useLayoutEffect(() => {
    // A request can come before the sidebar shows the view. As showsSearch is a dependency too,
    // the effect runs again once it does.
    if (!showsSearch) return;
    // A document that is still loading would take what is typed here.
    focusTabContent(null);
    findInputRef.current?.focus();
    // The old query is selected, so typing replaces it.
    findInputRef.current?.select();
  }, [openTick, showsSearch]);

  // The list isn't drawn anew for each key in the Replace field.
  const replacement = useRef('');
  // Written on each render, so the getter returns the latest text although its identity stays the
  // same.
  replacement.current = fields.rawReplaceQuery;
  const getReplacement = useCallback(() => replacement.current, []);

  // Ignores whatever the control passes and flips the value of this render, so one handler fits
  // buttons and checkboxes alike.
  const toggle = (name: Switch) => () => change({ [name]: !fields[name] });
  const close = () => {
    // The replacement text, the masks and the switches aren't reset, so they are still there when
    // the view opens again.
    change({ rawQuery: '', isDirMaskEdited: false });
    useSearchPanelStore.getState().setIsSearching(false);
    focusMainPanel();
  };
  // Gets the keys that bubble up from the controls inside, after their own handlers have run.
  const press = (event: KeyboardEvent) => {
    // The field has kept an Enter from the browser unless it breaks the line.
    const isEnter = event.key === 'Enter' && event.defaultPrevented;
    // Enter searches again from the find field alone; in the Replace field it does nothing here.
    if (isEnter && event.target === findInputRef.current) searchAgain();
    if (event.key !== 'Escape') return;
    event.preventDefault();
    close();
  };
  // Listens on the window, so the keys work with the focus outside the view too. The handler reads
  // fields, so it is registered anew whenever they change; with an old copy, a second press would
  // set the same value again.
  useEffect(() => {
    if (!showsSearch) return;
    const pressAlt = (event: globalThis.KeyboardEvent) => {
      // AltGr is reported as Ctrl+Alt on Windows, so the characters typed with it pass through. A
      // key that another handler has used is left alone.
      if (!event.altKey || event.ctrlKey || event.metaKey || event.defaultPrevented) return;
      // The key's meaning is tried first, then its physical code. That second look finds "Period"
      // when the character typed with Alt isn't a dot.
      const name = ALT_KEYS[meaningOf(event)] ?? ALT_KEYS[event.code];
      // Checked before preventDefault, so an editor or terminal still receives the key.
      if (!name || (event.target as Element).closest(KEEPS_ALT_KEYS)) return;
      event.preventDefault();
      change({ [name]: !fields[name] });
    };
    window.addEventListener('keydown', pressAlt);
    return () => window.removeEventListener('keydown', pressAlt);
  }, [showsSearch, fields, change]);

  return (
    <search aria-label="Find in files" className="relative flex h-full flex-col" onKeyDown={press}>
      {isBusy && <ProgressBar label="Searching" />}
      <FindReplaceWidget
        hideNav
        findInputRef={findInputRef}
        findValue={fields.rawQuery}
        replaceValue={fields.rawReplaceQuery}
        matchCase={fields.matchCase}
        matchWholeWord={fields.matchWholeWord}
        useRegex={fields.useRegex}
        multiline={fields.useMultiline}
        showReplace={fields.showReplace}
        invalidRegex={fields.useRegex && !isValidRegex(fields.rawQuery)}
        replaceDisabled={!hasResults || isBusy || !isSettled}
        onFindChange={(rawQuery) =>
          change({ rawQuery, ...(rawQuery.includes('\n') && { useMultiline: true }) })
        }
        onReplaceChange={(rawReplaceQuery) => change({ rawReplaceQuery })}
        onToggleMatchCase={toggle('matchCase')}
        onToggleMatchWholeWord={toggle('matchWholeWord')}
        onToggleRegex={toggle('useRegex')}
        onToggleMultiline={toggle('useMultiline')}
        onToggleReplaceSection={toggle('showReplace')}
        onReplaceAll={() => void replaceInFiles(fields.rawReplaceQuery)}
        onClose={close}
      />
      <div className="flex flex-col gap-1 border-b border-border px-3 py-1.5">
        <FilterInput
          id="file-mask"
          tip={`Filter by file pattern (${ALT}F)`}
          label="Files"
          placeholder="*.pelm"
          enabled={fields.fileMaskEnabled}
          setEnabled={toggle('fileMaskEnabled')}
          value={fields.fileMask}
          onChange={(fileMask) => change({ fileMask })}
          suggestions={DEFAULT_FILE_MASKS}
          showChevron
        />
        <FilterInput
          id="dir-suggestion"
          tip={`Filter by directory (${ALT}D)`}
          label="Dir"
          placeholder="relative/path"
          enabled={fields.dirMaskEnabled}
          setEnabled={toggle('dirMaskEnabled')}
          value={fields.dirMask}
          onChange={(dirMask) => change({ dirMask, isDirMaskEdited: true })}
          suggestions={dirSuggestions}
          openOnFocus
          appendOnPick="/"
        />
        <FilterToggle
          tip={`Include hidden files (${ALT}.)`}
          label="Include hidden files"
          enabled={fields.includeHidden}
          setEnabled={toggle('includeHidden')}
        />
      </div>
      <FileSearchResults
        isSettled={isSettled}
        getReplacement={fields.showReplace ? getReplacement : undefined}
      />
    </search>
  );
}

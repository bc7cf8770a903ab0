/*
 * Draws the find and replace fields with their buttons and turns keys into the owner's callbacks.
 * A key reaches the field's own handler first, for Enter and Tab, and then bubbles to the outer
 * element, which looks up shortcuts. One table of toggles feeds both the buttons and the Alt keys,
 * so the two can't drift apart. Values come back only through props: without an owner that stores
 * them, typing changes nothing.
 */
import { meaningOf, showAccelerator } from '@pelmor/shell/accelerators';
import {
  ArrowDown,
  ArrowUp,
  CaseSensitive,
  ChevronDown,
  ChevronRight,
  Regex,
  WholeWord,
  WrapText,
  X,
} from 'lucide-react';
import { type KeyboardEvent, type ReactNode, type Ref, useRef } from 'react';
import { matchesShortcut, shortcutLabel } from '../commands/keyboardShortcuts';
import { Button, IconButton } from '../elements/Button';
import { Tip } from '../elements/Tip';
import { isMac } from '../helpers/isMac';
import { FindField } from './FindField';

export interface FindReplaceWidgetProps {
  findValue: string;
  replaceValue: string;
  matchCase: boolean;
  matchWholeWord: boolean;
  useRegex: boolean;
  multiline: boolean;
  showReplace: boolean;
  /** A few words after the navigation buttons, such as the number of matches. */
  status?: string;
  /**
   * Colours the border of the find field and the status text.
   */
  invalidRegex?: boolean;
  navDisabled?: boolean;
  replaceDisabled?: boolean;
  /**
   * Hides the status along with the two arrow buttons.
   */
  hideNav?: boolean;
  /**
   * Applies to the find field only.
   */
  autoFocus?: boolean;
  findInputRef?: Ref<HTMLTextAreaElement>;
  onFindChange: (value: string) => void;
  onReplaceChange: (value: string) => void;
  onToggleMatchCase: () => void;
  onToggleMatchWholeWord: () => void;
  onToggleRegex: () => void;
  onToggleMultiline: () => void;
  onFindNext?: () => void;
  onFindPrevious?: () => void;
  onClose: () => void;
  /**
   * Without it there is no Replace button, and Enter in the replace field replaces nothing;
   * Replace All stays.
   */
  onReplace?: () => void;
  onReplaceAll: () => void;
  /** Without it the bar always or never has its replace row. */
  onToggleReplaceSection?: () => void;
}

const alt = (letter: string): string => showAccelerator(`Alt+${letter}`, isMac);
/**
 * Either key counts, on macOS as well as elsewhere.
 */
const hasMod = (event: KeyboardEvent): boolean => event.metaKey || event.ctrlKey;

/** A find and replace bar. It holds no state: its owner gives every value and hears of every action. */
export function FindReplaceWidget(bar: FindReplaceWidgetProps): ReactNode {
  const { multiline, showReplace, invalidRegex = false, onToggleReplaceSection } = bar;
  // Null while the replace row is hidden, which the Tab handling below relies on.
  const replaceField = useRef<HTMLTextAreaElement>(null);
  // The letter is the key to press with Alt, the text in the tip and the React key, so it must be
  // unique in this table.
  const toggles = [
    {
      letter: 'C',
      label: 'Match Case',
      icon: CaseSensitive,
      isOn: bar.matchCase,
      toggle: bar.onToggleMatchCase,
    },
    {
      letter: 'W',
      label: 'Whole Word',
      icon: WholeWord,
      isOn: bar.matchWholeWord,
      toggle: bar.onToggleMatchWholeWord,
    },
    {
      letter: 'R',
      label: 'Use Regular Expression',
      icon: Regex,
      isOn: bar.useRegex,
      toggle: bar.onToggleRegex,
    },
    {
      letter: 'M',
      label: 'Match across lines',
      icon: WrapText,
      isOn: multiline,
      toggle: bar.onToggleMultiline,
    },
  ];

  // Finds the action without running it. Undefined covers both a key that means nothing here and a
  // callback that the owner left out.
  const actionFor = (event: KeyboardEvent): (() => void) | undefined => {
    if (event.key === 'Escape') return bar.onClose;
    if (matchesShortcut('FindNext', event)) return bar.onFindNext;
    if (matchesShortcut('FindPrev', event)) return bar.onFindPrevious;
    if (matchesShortcut('FindAndReplace', event)) return onToggleReplaceSection;
    const key = meaningOf(event);
    // The table has capital letters for display, so they are lowered for the comparison: Alt with
    // "c" finds the entry with "C".
    return event.altKey ? toggles.find(({ letter }) => key === letter.toLowerCase())?.toggle : undefined;
  };
  const press = (event: KeyboardEvent) => {
    const action = actionFor(event);
    // A key without an action keeps its default and bubbles on, so ordinary typing passes through.
    if (!action) return;
    event.preventDefault();
    // Handlers further out would otherwise act on the same key press.
    event.stopPropagation();
    action();
  };
  /** A plain Enter breaks the line where several can be searched for. */
  const onEnter = (action: (event: KeyboardEvent) => (() => void) | undefined) => (event: KeyboardEvent) => {
    // An Enter that confirms an input method's composition must not start a search. With multiline
    // on, plain Enter and Shift+Enter stay with the text field, and Ctrl or Cmd is needed to act.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || (multiline && !hasMod(event))) return;
    // Prevented even when the action turns out to be undefined, so a disabled replace doesn't
    // insert a line break instead.
    event.preventDefault();
    action(event)?.();
  };
  // Shift reverses the direction: Shift+Enter finds the previous match on a single line,
  // Ctrl+Shift+Enter with multiline on.
  const findOnEnter = onEnter(({ shiftKey }) => (shiftKey ? bar.onFindPrevious : bar.onFindNext));
  /** The buttons between the two fields are reached backwards from Replace. */
  const find = (event: KeyboardEvent) => {
    // Tab jumps to the replace field only when that is drawn. Otherwise the event goes to
    // findOnEnter, which ignores keys other than Enter, and the browser moves the focus as usual.
    if (event.key !== 'Tab' || event.shiftKey || !replaceField.current) return findOnEnter(event);
    event.preventDefault();
    replaceField.current.focus();
    replaceField.current.select();
  };
  const replace = onEnter((event) => {
    // Multiline already needs Ctrl or Cmd to act at all, so Shift tells the two apart there:
    // Ctrl+Enter replaces one and Ctrl+Shift+Enter all. On a single line, Enter replaces one and
    // Ctrl+Enter all.
    const isAll = multiline ? event.shiftKey : hasMod(event);
    return bar.replaceDisabled ? undefined : isAll ? bar.onReplaceAll : bar.onReplace;
  });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the fields and buttons inside.
    <div onKeyDown={press} className="flex flex-col gap-1 border-b border-border bg-surface px-2 py-1">
      <div className="flex items-start gap-1">
        {onToggleReplaceSection && (
          <Tip label={`Toggle Replace (${shortcutLabel('FindAndReplace')})`}>
            <IconButton label="Toggle Replace" aria-expanded={showReplace} onClick={onToggleReplaceSection}>
              {showReplace ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
            </IconButton>
          </Tip>
        )}
        <div className="flex min-w-0 flex-1 flex-wrap items-start gap-1">
          <FindField
            label="Find"
            value={bar.findValue}
            isRegex={bar.useRegex}
            isInvalid={invalidRegex}
            autoFocus={bar.autoFocus}
            fieldRef={bar.findInputRef}
            onChange={bar.onFindChange}
            onKeyDown={find}
          />
          <div className="flex">
            {toggles.map(({ letter, label, icon: Icon, isOn, toggle }) => (
              <Tip key={letter} label={`${label} (${alt(letter)})`}>
                <IconButton label={label} pressed={isOn} onClick={toggle}>
                  <Icon size={15} />
                </IconButton>
              </Tip>
            ))}
          </div>
          {!bar.hideNav && (
            <div className="flex">
              <Tip label="Previous">
                <IconButton label="Previous" disabled={bar.navDisabled} onClick={bar.onFindPrevious}>
                  <ArrowUp size={14} />
                </IconButton>
              </Tip>
              <Tip label="Next">
                <IconButton label="Next" disabled={bar.navDisabled} onClick={bar.onFindNext}>
                  <ArrowDown size={14} />
                </IconButton>
              </Tip>
            </div>
          )}
          {!bar.hideNav && (
            // Of one width, or the buttons would move between two clicks.
            <span
              role="status"
              className={`w-28 truncate self-center px-1 text-sm tabular-nums ${invalidRegex ? 'text-error' : 'text-text-muted'}`}
            >
              {bar.status}
            </span>
          )}
        </div>
        <Tip label="Close (Esc)" align="end">
          <IconButton label="Close" onClick={bar.onClose}>
            <X size={14} />
          </IconButton>
        </Tip>
      </div>
      {showReplace && (
        <div className="flex items-start gap-1">
          {onToggleReplaceSection && <span className="w-6 shrink-0" />}
          <div className="flex min-w-0 flex-1 flex-wrap gap-1">
            <FindField
              label="Replace"
              value={bar.replaceValue}
              fieldRef={replaceField}
              onChange={bar.onReplaceChange}
              onKeyDown={replace}
            />
            {bar.onReplace && (
              <Button className="h-6 px-2 text-sm" disabled={bar.replaceDisabled} onClick={bar.onReplace}>
                Replace
              </Button>
            )}
            <Button className="h-6 px-2 text-sm" disabled={bar.replaceDisabled} onClick={bar.onReplaceAll}>
              Replace All
            </Button>
          </div>
        </div>
      )}
    </div>
  );
}

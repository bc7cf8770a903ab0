/*
 * Shows the bytes of a response as read-only text, coloured and, on request, indented. The
 * component hands its box to a plain function outside React, which pulls pieces from `readText` in
 * slices. The first piece opens the editor; later ones gather in `rest` and enter the document as
 * one change. Where indenting fails, the same box starts over with the raw text. The function
 * given back to React ends whichever view is open by then.
 */
import { standardKeymap } from '@codemirror/commands';
import { EditorState, Text } from '@codemirror/state';
import { EditorView, highlightSpecialChars, keymap, lineNumbers } from '@codemirror/view';
import { markedCharacters } from '@pelmor/sdk';
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { colorLines, type Language } from './colorLines';
import { foldLines } from './foldLines';
import { BrokenText } from './Indenter';
import { JsonIndenter } from './JsonIndenter';
import { type OpenView, openView } from './openView';
import { LARGE_BODY, readText } from './readText';
import { runInSlices } from './runInSlices';
import { XmlIndenter } from './XmlIndenter';

const theme = EditorView.theme({
  '&': { color: 'var(--editor-fg)', backgroundColor: 'var(--editor-bg)', fontSize: 'var(--font-size-ui)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': {
    height: 'var(--response-body-height, auto)',
    overflow: 'auto',
    fontFamily: 'var(--font-family-mono)',
    fontVariantLigatures: 'none',
    lineHeight: '1.54',
  },
  '.cm-content': { padding: '6px 0', caretColor: 'var(--editor-fg)' },
  '.cm-line': { padding: '0 12px 0 2px' },
  '.cm-gutters': {
    color: 'var(--syntax-comment)',
    backgroundColor: 'var(--editor-bg)',
    border: 'none',
    paddingRight: '12px',
  },
  '.cm-lineNumbers .cm-gutterElement': {
    minWidth: '26px',
    padding: '0 0 0 8px',
    fontSize: 'calc(1em - 1px)',
    lineHeight: '1.67',
  },
  '.cm-foldGutter': { width: '12px', marginRight: '-12px' },
  '.cm-foldGutter span': {
    display: 'block',
    height: '1.54em',
    padding: '0',
    opacity: '0',
    cursor: 'pointer',
  },
  '.cm-foldGutter span::before': {
    content: '""',
    display: 'inline-block',
    width: '5px',
    height: '5px',
    margin: '0 0 3px 4px',
    border: 'solid currentColor',
    borderWidth: '0 1px 1px 0',
    rotate: '45deg',
  },
  '.cm-foldGutter .cm-folded::before': { rotate: '-45deg', margin: '0 0 2px 2px' },
  '.cm-gutters:hover .cm-foldGutter span, .cm-foldGutter span.cm-folded': { opacity: '1' },
  '.cm-foldPlaceholder': {
    padding: '0 6px',
    border: 'none',
    color: 'var(--fg-secondary)',
    backgroundColor: 'var(--selection)',
  },
  '.cm-specialChar': { color: 'var(--error)' },
});

/** Wrapped lines hide the indents. Other texts always wrap: many are a single line. */
const wrappingBySettings = EditorView.theme({
  '.cm-content.cm-lineWrapping': { whiteSpace: 'var(--cm-whitespace, pre)' },
});

/** Where a text is broken for display only. */
const breaksOf = new WeakMap<Text, number[]>();

/**
 * Takes out the line breaks that were put in for display. Places count from the start of the
 * document, but `copied` starts at the selection: with a selection from 10 and a break at 15, the
 * first part is `copied.slice(0, 5)` and the next begins at 6, behind the break. The places must
 * be in rising order for this.
 */
const copyUnbroken = EditorView.clipboardOutputFilter.of((copied, { doc, selection: { main } }) => {
  let start = 0;
  const parts = (breaksOf.get(doc) ?? [])
    .filter((at) => at >= main.from && at < main.to)
    .map((at) => {
      const part = copied.slice(start, at - main.from);
      start = at - main.from + 1;
      return part;
    });
  return parts.join('') + copied.slice(start);
});

const reading = [
  theme,
  EditorState.readOnly.of(true),
  EditorView.lineWrapping,
  lineNumbers(),
  highlightSpecialChars({ specialChars: markedCharacters }),
  keymap.of(standardKeymap),
  copyUnbroken,
];

interface TextViewProps {
  bytes: Uint8Array;
  /** Names the encoding. */
  contentType?: string | null;
  language: Language;
  /** Indents JSON and XML, and lets them be folded. */
  isFormatted?: boolean;
  label: string;
}

/** Shows a text of any size: its first piece at once, and the rest as soon as it is read. Gives what ends the view. */
function showText(parent: Element, text: TextViewProps, onNote: (note: string) => void): () => void {
  const { bytes, contentType = null, language, isFormatted, label } = text;
  const indented = isFormatted && (language === 'json' || language === 'xml') ? language : undefined;
  const pieces = readText(
    bytes,
    contentType,
    indented && (indented === 'json' ? new JsonIndenter() : new XmlIndenter()),
  );
  const extensions = [
    reading,
    colorLines(language),
    indented ? [foldLines(indented), wrappingBySettings] : [],
    EditorView.contentAttributes.of({ 'aria-label': label }),
  ];
  // `openView` gives a closed editor of the same kind a new text but leaves its extensions, so
  // whatever alters the extensions has to show here. With the label `Body`, formatted JSON gives
  // `json,json,Body` and raw JSON `json,,Body`.
  const kind = [language, indented, label].join();
  let opened: OpenView | undefined;
  let stopRawView: (() => void) | undefined;
  let isStopped = false;
  let rest = Text.empty;
  const breaks: number[] = [];

  const step = (): boolean => {
    const { value: piece } = pieces.next();
    if (piece.breaks.length > 0) onNote('Very long lines are broken for display.');
    for (const place of piece.breaks) breaks.push(place);
    // Has to come before the editor is opened: the first piece becomes its document, and would be
    // shown twice if it went into `rest` as well.
    if (opened) rest = rest.append(piece.text);
    opened ??= openView({ parent, doc: piece.text, extensions, kind });
    if (piece.isLast) addRest();
    return !piece.isLast;
  };
  const addRest = () => {
    const view = opened?.view;
    if (rest.length > 0) view?.dispatch({ changes: { from: view.state.doc.length, insert: rest } });
    rest = Text.empty;
    // Looked up after the change, which gave the editor a new `Text`. Under the old one,
    // `copyUnbroken` wouldn't find the places.
    if (view) breaksOf.set(view.state.doc, breaks);
  };
  const giveUp = (failure: unknown): boolean => {
    // Raw text has nothing to fall back on, so what was read before the failure stays on show.
    if (!indented) {
      addRest();
      onNote('Only the first lines are shown. Save the body to see all of it.');
      return false;
    }
    opened?.close();
    rest = Text.empty;
    const reason =
      failure instanceof BrokenText
        ? `This isn't valid ${indented.toUpperCase()}`
        : 'This is too large to format';
    onNote(`${reason}, so it is shown as it came.`);
    // This goes one level deep at most: without `isFormatted` there is no indenter, so a failure
    // there ends in the branch above. Its notes are dropped to keep the reason just given.
    stopRawView = showText(parent, { ...text, isFormatted: false }, () => {});
    return false;
  };
  void runInSlices(() => {
    try {
      return !isStopped && step();
    } catch (failure) {
      return giveUp(failure);
    }
  });
  // The flag ends the reading at its next slice. After a fallback, `opened` is closed already and
  // only the raw view is left to end.
  return () => {
    isStopped = true;
    if (stopRawView) stopRawView();
    else opened?.close();
  };
}

/** A text in a read-only code editor. */
export function TextView({ bytes, contentType, language, isFormatted, label }: TextViewProps): ReactNode {
  const box = useRef<HTMLDivElement>(null);
  const [note, setNote] = useState('');
  const [isHidden, setIsHidden] = useState(false);

  // The lines of 50 MB take 350 MB: a large body that isn't laid out, as in another tab, keeps only its bytes.
  useEffect(() => {
    if (bytes.length <= LARGE_BODY || !box.current) return setIsHidden(false);
    // The width decides, not the height: once its editor is closed, the empty box has no height
    // even when it is laid out, and would never count as visible again.
    const observer = new ResizeObserver(([entry]) => setIsHidden(entry?.contentRect.width === 0));
    observer.observe(box.current);
    return () => observer.disconnect();
  }, [bytes]);

  // A layout effect cleans up and runs again within one commit, before any microtask. Only then
  // can `openView` still take over the editor that was just closed.
  useLayoutEffect(() => {
    setNote('');
    if (box.current && !isHidden)
      return showText(box.current, { bytes, contentType, language, isFormatted, label }, setNote);
  }, [bytes, contentType, language, isFormatted, label, isHidden]);

  return (
    <>
      {note && (
        <div role="note" className="border-b border-border-subtle px-3 py-1 text-sm text-warning">
          {note}
        </div>
      )}
      <div ref={box} />
    </>
  );
}

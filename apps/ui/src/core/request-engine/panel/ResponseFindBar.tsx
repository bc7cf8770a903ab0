import { EditorView } from '@codemirror/view';
import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { codeEditorViewsIn } from '../../editors/pelmor/code/codeEditors';
import { FindReplaceWidget } from '../../find-bar/FindReplaceWidget';
import { findMatches, type Matches, patternOf, type ResponseQuery, showMatches } from './findInEditors';

interface ResponseFindBarProps {
  panel: RefObject<HTMLElement | null>;
  /** The field takes the focus whenever this changes. */
  asked: number;
  onClose(): void;
}

type Found = { view: EditorView; matches: Matches }[];

const NO_QUERY: ResponseQuery = {
  term: '',
  matchCase: false,
  matchWholeWord: false,
  useRegex: false,
  multiline: false,
};
const ignore = () => {};

const visibleEditors = (panel: Element | null): EditorView[] =>
  panel ? codeEditorViewsIn(panel).filter(({ dom }) => dom.checkVisibility()) : [];

/** Marks all matches, and selects and shows the current one. */
function showCurrent(found: Found, current: number): void {
  let index = current;
  for (const { view, matches } of found) {
    const { from: anchor, to: head } = matches.at(index) ?? {};
    if (anchor !== undefined && matches.doc === view.state.doc)
      view.dispatch({
        selection: { anchor, head },
        effects: EditorView.scrollIntoView(anchor, { y: 'nearest', yMargin: 60 }),
      });
    showMatches(view, matches, index);
    index -= matches.count;
  }
}

/** Finds in all code editors of the responses that show. */
export default function ResponseFindBar({ panel, asked, onClose }: ResponseFindBarProps): ReactNode {
  const [query, setQuery] = useState(NO_QUERY);
  const [result, setResult] = useState<{ query: ResponseQuery; found: Found; current: number } | null>(null);
  const field = useRef<HTMLTextAreaElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: see `asked`.
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, [asked]);

  useEffect(() => {
    const pattern = patternOf(query);
    const views = pattern ? visibleEditors(panel.current) : [];
    const controller = new AbortController();
    const search = async () => {
      const found: Found = [];
      for (const view of views)
        if (pattern)
          found.push({ view, matches: await findMatches(view.state.doc, pattern, controller.signal) });
      if (!controller.signal.aborted) setResult({ query, found, current: 0 });
    };
    void search();
    return () => {
      controller.abort();
      for (const view of views) showMatches(view, null);
    };
  }, [query, panel]);

  useEffect(() => {
    if (result?.query === query) showCurrent(result.found, result.current);
  }, [result, query]);

  const count = result?.found.reduce((sum, { matches }) => sum + matches.count, 0) ?? 0;
  const step = (by: number) => () => {
    if (result?.query !== query) return;
    const views = visibleEditors(panel.current);
    const isCurrent =
      views.length === result.found.length &&
      result.found.every(({ matches }, index) => matches.doc === views[index]?.state.doc);
    // Another response has come, or a part was opened: the same query is run again.
    if (!isCurrent) setQuery({ ...query });
    else if (count > 0) setResult({ ...result, current: (result.current + by + count) % count });
  };
  const toggle = (flag: Exclude<keyof ResponseQuery, 'term'>) => () =>
    setQuery({ ...query, [flag]: !query[flag] });
  const status = count > 0 ? `${(result?.current ?? 0) + 1} of ${count}` : 'No results';

  return (
    <FindReplaceWidget
      {...query}
      findValue={query.term}
      findInputRef={field}
      status={query.term && result?.query.term ? status : undefined}
      invalidRegex={query.term !== '' && !patternOf(query)}
      navDisabled={count === 0}
      onFindChange={(term) => setQuery({ ...query, term })}
      onToggleMatchCase={toggle('matchCase')}
      onToggleMatchWholeWord={toggle('matchWholeWord')}
      onToggleRegex={toggle('useRegex')}
      onToggleMultiline={toggle('multiline')}
      onFindNext={step(1)}
      onFindPrevious={step(-1)}
      onClose={onClose}
      showReplace={false}
      replaceDisabled
      replaceValue=""
      onReplaceChange={ignore}
      onReplaceAll={ignore}
    />
  );
}

import { EditorView } from '@codemirror/view';
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { basicEditing } from '../../editors/code/basicEditing';
import { codeEditorTheme } from '../../editors/code/codeEditorTheme';
import { fileFormat, fileTextOf, readFormat, shownText } from '../../editors/code/fileFormat';
import { conflictEditing, jumpToConflict } from './conflictEditing';
import { changeConflict, useConflictTexts } from './conflictTexts';

interface ConflictSourceEditorProps {
  tabId: string;
  isPelm: boolean;
  viewRef: RefObject<EditorView | null>;
}

/** Begins with the tab's content, and copies every edit there. */
export function ConflictSourceEditor({ tabId, isPelm, viewRef }: ConflictSourceEditorProps): ReactNode {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const text = useConflictTexts.getState()[tabId]?.content ?? '';
    const view = new EditorView({
      parent: host.current ?? undefined,
      doc: shownText(text),
      extensions: [
        basicEditing({ isSmall: true }),
        codeEditorTheme,
        fileFormat(readFormat(text)),
        conflictEditing(isPelm),
        EditorView.contentAttributes.of({ 'aria-label': 'Text with conflicts' }),
        EditorView.updateListener.of(({ docChanged, state }) => {
          if (docChanged) changeConflict(tabId, { content: fileTextOf(state) });
        }),
      ],
    });
    viewRef.current = view;
    const frame = requestAnimationFrame(() => jumpToConflict(view, 'first'));
    return () => {
      cancelAnimationFrame(frame);
      viewRef.current = null;
      view.destroy();
    };
  }, [tabId, isPelm, viewRef]);
  return <div ref={host} className="h-full min-h-0" />;
}

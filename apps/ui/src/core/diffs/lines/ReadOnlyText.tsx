/*
 * Shows a text in a CodeMirror editor that lives as long as its text and label stay the same; a
 * change of either destroys it and builds another.
 */
import { standardKeymap } from '@codemirror/commands';
import { EditorState } from '@codemirror/state';
import { EditorView, keymap, lineNumbers } from '@codemirror/view';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { codeEditorTheme } from '../../editors/code/codeEditorTheme';
import { shownText } from '../../editors/code/fileFormat';

/** An editor draws only the lines in sight, and still lets all of them be selected and copied. */
export function ReadOnlyText({ text, label }: { text: string; label: string }): ReactNode {
  const host = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The readOnly facet bars edits but leaves the content focusable, so the standard keys still
    // move the cursor and select.
    const view = new EditorView({
      parent: host.current ?? undefined,
      doc: shownText(text),
      extensions: [
        EditorState.readOnly.of(true),
        EditorView.contentAttributes.of({ 'aria-label': label }),
        keymap.of(standardKeymap),
        lineNumbers(),
        codeEditorTheme,
      ],
    });
    return () => view.destroy();
  }, [text, label]);
  return <div ref={host} className="h-full" />;
}

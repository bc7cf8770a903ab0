/*
 * Ties the scroll positions of a CodeMirror editor and a rendered preview together by line number,
 * in both directions. A scroll of one side becomes a jump of the other in the next animation
 * frame. Both directions share one flag and one frame handle, so that a jump doesn't answer
 * itself.
 */
import type { EditorView } from '@codemirror/view';
import { findElementForLine, previewTopLine } from './previewLines';

/** Keeps a text and its preview at the same line, whichever is scrolled. Gives back what ends it. */
export function syncScroll(editor: EditorView, preview: HTMLElement): () => void {
  const { scrollDOM } = editor;
  let frame = 0;
  /** Set until the scroll that we cause ourselves has been told. */
  let isFollowing = false;

  const follow = (scroll: () => void) => () => {
    if (isFollowing || frame) return;
    frame = requestAnimationFrame(() => {
      isFollowing = true;
      scroll();
      // The scroll event of our own jump is sent before the callbacks of the next frame run, so it
      // is ignored before the flag falls.
      frame = requestAnimationFrame(() => {
        isFollowing = false;
        frame = 0;
      });
    });
  };
  const onEditorScroll = follow(() => {
    const block = editor.lineBlockAtHeight(scrollDOM.scrollTop);
    const element = findElementForLine(preview, editor.state.doc.lineAt(block.from).number);
    if (element) {
      preview.scrollTop += element.getBoundingClientRect().top - preview.getBoundingClientRect().top;
    }
  });
  const onPreviewScroll = follow(() => {
    const line = previewTopLine(preview);
    if (line === null) return;
    const { doc } = editor.state;
    // In a text of 20 lines, 0.3 becomes 1 and 25.6 becomes 20; doc.line throws outside that
    // range.
    const { from } = doc.line(Math.min(Math.max(1, Math.round(line)), doc.lines));
    scrollDOM.scrollTop = editor.lineBlockAt(from).top;
  });

  scrollDOM.addEventListener('scroll', onEditorScroll);
  preview.addEventListener('scroll', onPreviewScroll);
  return () => {
    cancelAnimationFrame(frame);
    scrollDOM.removeEventListener('scroll', onEditorScroll);
    preview.removeEventListener('scroll', onPreviewScroll);
  };
}

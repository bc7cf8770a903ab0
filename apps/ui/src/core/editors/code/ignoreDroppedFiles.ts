import { EditorView } from '@codemirror/view';

/** The editor would insert a dropped file's whole text. */
export const ignoreDroppedFiles = EditorView.domEventHandlers({
  drop: ({ dataTransfer }) => Boolean(dataTransfer?.files.length),
});

import type { Extension } from '@codemirror/state';
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';

/** A mistake in a code editor's text. Lines and columns count from 1. */
export interface CodeProblem {
  line: number;
  column: number;
  message: string;
  /** "error" when absent. */
  severity?: 'error' | 'warning' | 'info';
}

/** The properties of the component `CodeEditor`. */
export interface CodeEditorProps {
  /** The text, when there are no `tiptapProps`. */
  value?: string;
  /** The properties of a node view: the text is then the node's attribute `body`, and edits are written to it. */
  tiptapProps?: { editor: Editor; node: Node; getPos: () => number | undefined };
  /** A language's name, as behind a code fence; "json" when absent. JSON may hold comments and variables. */
  lang?: string;
  /** What a screen reader calls it: in a document the block's name, when absent. */
  label?: string;
  readOnly?: boolean;
  onChange?: (text: string) => void;
  /** In a document, the editor takes the focus only when the cursor is at its block, as it is at a new one. */
  autofocus?: boolean;
  /** The first 100 problems are marked in the gutter. It isn't called for more than 150 KiB. */
  validateFn?: (text: string) => CodeProblem[];
  /** Colours a text of more than 500 KiB too. */
  forceHighlight?: boolean;
  /** For this editor alone. A new value sets the editor up again, so keep it between renders. */
  extensions?: Extension;
}

/** Gives the variables `{{prefix}}` and `{{prefix.name}}` a colour of their own. */
export interface CustomVariableHighlighter {
  prefix: string;
  /** "#" and six hexadecimal digits. */
  color: string;
  bgColor?: string;
  label: string;
}

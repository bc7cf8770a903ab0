// The large parts of the editor that plugins may use. Only `lateEditorParts.ts` imports this file.
export { parseMarkdown, prosemirrorToMarkdown } from '@pelmor/document';
export { BlockCodeEditor } from '../../core/editors/pelmor/code/BlockCodeEditor';
export { pelmorExtensions } from '../../core/editors/pelmor/extensions';

// The large parts of the editor that plugins may use. Only `lateEditorParts.ts` imports this file.
export { parseMarkdown, prosemirrorToMarkdown } from '@pelmor/document';
export { formatJsonWithTemplates } from '@pelmor/engine';
export { BlockCodeEditor } from '../../core/editors/pelmor/code/BlockCodeEditor';
export { findJsonProblems } from '../../core/editors/pelmor/code/findJsonProblems';
export { pelmorExtensions } from '../../core/editors/pelmor/extensions';

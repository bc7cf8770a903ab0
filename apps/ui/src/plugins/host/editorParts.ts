// The large parts of the editor that plugins may use. Only `lateEditorParts.ts` imports this file.
import { documentJsonToMarkdown } from '@pelmor/document';
import type { EditorMembers } from '@pelmor/sdk/ui';
import { writeOptions } from './documentFormat';

export { parseMarkdown } from '@pelmor/document';
export { formatJsonWithTemplates } from '@pelmor/engine';
export { BlockCodeEditor } from '../../core/editors/pelmor/code/BlockCodeEditor';
export { findJsonProblems } from '../../core/editors/pelmor/code/findJsonProblems';
export { pelmorExtensions } from '../../core/editors/pelmor/extensions';

export const prosemirrorToMarkdown: EditorMembers['helpers']['prosemirrorToMarkdown'] = (json, schema) =>
  documentJsonToMarkdown(json, schema, writeOptions());

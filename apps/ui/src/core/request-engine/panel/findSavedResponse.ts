import type { BlockNode } from '@pelmor/contract';
import { parseMarkdown } from '@pelmor/document';
import { getExtensionsAndSchema } from '../../editors/pelmor/usePelmorExtensionsAndSchema';

/** The first response in a document's text, in the form that response handlers store. */
export function findSavedResponse(text: string): BlockNode | undefined {
  const { content } = parseMarkdown(text, getExtensionsAndSchema().memoizedSchema);
  const saved = content.find(({ type }) => type === 'response-doc');
  return saved && { type: 'doc', attrs: saved.attrs, content: [saved] };
}

import { findNode, type PipelineHookContexts, textOf } from '@pelmor/sdk';

/** The hook of the window and of `pelmor run`, so that both send the same. */
export function addRequestId({ editor, addHeader }: PipelineHookContexts['request-compilation']): void {
  const block = findNode(editor.getJSON(), 'request-id');
  if (block) addHeader('X-Request-Id', `${textOf(block)}-${crypto.randomUUID()}`);
}

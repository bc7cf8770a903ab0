import { type PipelineHookContexts, replaceReferences, runnerSources } from '@pelmor/sdk';

/** After the hooks that set variables or make values up. */
export const FILLING_PRIORITY = 200;

const jsonString = /"[^"\\]*(?:\\.[^"\\]*)*"/g;

/**
 * The pre-send hook that fills the references in the query and in the strings of its variables. Filled in there by the
 * sender, a value with a line break or a quote would break the JSON around it.
 */
export function fillGraphqlBody({ editor, requestState }: PipelineHookContexts['pre-send']): void {
  const { body, protocolType } = requestState;
  if (protocolType !== 'graphql' || typeof body !== 'string') return;
  const sources = runnerSources(editor, requestState);
  requestState.body = body.replace(jsonString, (literal) => {
    if (!literal.includes('{{')) return literal;
    try {
      return JSON.stringify(replaceReferences(JSON.parse(literal), sources));
    } catch {
      // Broken variables go out as typed, and the server says what is wrong.
      return literal;
    }
  });
}

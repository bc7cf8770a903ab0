import { type PipelineHookContexts, parseAuthNode } from '@pelmor/sdk';

/**
 * OAuth 2 tokens stand in the runtime variables, which a run starts without. One that nobody captured is taken from
 * the run's own variables, so that `oauth2_access_token` can be given from outside.
 */
export function useTokenAtHand({ editor, requestState }: PipelineHookContexts['request-compilation']): void {
  const auth = parseAuthNode(editor.getJSON());
  if (auth?.type !== 'oauth2' || !auth.config) return;
  const { __cliEnv = {}, __cliVars = {} } = editor;
  for (const reference of [auth.config.accessToken, auth.config.tokenType]) {
    const name = reference.replace(/^\{\{process\.|\}\}$/g, '');
    if (Object.hasOwn(__cliVars, name) || !Object.hasOwn(__cliEnv, name)) continue;
    for (const row of [...(requestState.headers ?? []), ...(requestState.queryParams ?? [])])
      row.value = row.value.replace(reference, () => `{{${name}}}`);
  }
}

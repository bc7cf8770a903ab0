import { findNodes, messageOf, type PipelineHookContexts, parseAuthNode, textAttribute } from '@pelmor/sdk';
import type { SectionView } from '@pelmor/sdk/ui';
import { bridge, TokenClient } from './TokenClient';
import { isExpiredAt, ownerOf, storedToken, type Token } from './tokens';

/** A token that ends sooner could end on the way. */
const MARGIN_MS = 10_000;

/** The block may be the folder's, which isn't on the screen. */
function adviceFor(section: SectionView, action = 'Press "Get token"'): string {
  const files = findNodes(section.getJSON(), 'auth')
    .filter((block) => textAttribute(block, 'authType') === 'oauth2')
    .map((block) => textAttribute(block, 'importedFrom').replace(`${section.__scope.projectFolder}/`, ''));
  const place = files.every(Boolean)
    ? ` of ${files[0]}, or in a copy of it in this document if its variables have other values here`
    : '';
  return `${action} in the Authentication block${place}.`;
}

/** By project, profile, environment and owner. A server may take a refresh token only once. */
const renewals = new Map<string, Promise<Token>>();

/** Stops a request whose token is missing, and renews an expired one. It never opens the browser. */
export async function ensureToken(hook: PipelineHookContexts['pre-send']): Promise<void> {
  const { requestState, cancel } = hook;
  const section = hook.editor as SectionView;
  const auth = parseAuthNode(section.getJSON());
  const { scriptCancelled, preScriptError, scriptVariables } = { ...hook.metadata, ...requestState.metadata };
  if (auth?.type !== 'oauth2' || !auth.config || scriptCancelled || preScriptError) return;
  const { config } = auth;
  const rows = [...(requestState.headers ?? []), ...(requestState.queryParams ?? [])];
  // An `Authorization` row has taken its place.
  if (!rows.some(({ value }) => value.includes(config.accessToken))) return;

  const prefix = config.variablePrefix;
  const { __cliEnv: environment, __cliVars: variables = {}, __scope: scope, __filePath: filePath } = section;
  const { runtimeVariables: global } = scope.activeEnv
    ? await bridge().request.readVariables(filePath, { ...scope, activeEnv: null })
    : {};
  const owner = await ownerOf(config, { environment, runtimeVariables: variables }, global);
  const token = storedToken(prefix, owner, scriptVariables) ?? storedToken(prefix, owner, variables, global);
  if (!token)
    return cancel(
      config.tokenUrl
        ? `This request has no OAuth 2 token. ${adviceFor(section)}`
        : `This environment has no OAuth 2 login, or several. ${adviceFor(section, 'Fill in the token_url and client_id')}`,
    );
  // The references stand for the latest token, which may be another owner's by the time that the sender fills them.
  const use = ({ access_token, token_type }: Token) => {
    const values = {
      [`process.${prefix}_access_token`]: access_token,
      [`process.${prefix}_token_type`]: token_type,
    };
    requestState.metadata = {
      ...requestState.metadata,
      scriptVariables: { ...scriptVariables, ...values },
    };
  };
  use(token);
  if (!config.autoRefresh || !isExpiredAt(token, Date.now() + MARGIN_MS)) return;

  const { projectFolder, activeProfile, activeEnv } = scope;
  const key = JSON.stringify(['oauth2', projectFolder, activeProfile, activeEnv, prefix, owner]);
  // The lock holds back other windows, which then find the new token.
  const renew = async (): Promise<Token> =>
    navigator.locks.request(key, async () => {
      const client = await TokenClient.open(config, filePath, scope, scriptVariables);
      const current = storedToken(prefix, owner, client.variables.runtimeVariables, global);
      if (!current) throw new Error('It was forgotten meanwhile.');
      return current.expires_at === token.expires_at ? client.renew(current) : current;
    });
  const renewal = renewals.get(key) ?? renew().finally(() => renewals.delete(key));
  renewals.set(key, renewal);
  try {
    const renewed = await renewal;
    use(renewed);
    // Later requests of the run then read the variables again.
    variables[`${prefix}_${owner}`] = renewed;
  } catch (failure) {
    cancel(
      `The OAuth 2 token has expired and couldn't be renewed: ${messageOf(failure).replace(/\.?$/, '.')} ${adviceFor(section)}`,
    );
  }
}

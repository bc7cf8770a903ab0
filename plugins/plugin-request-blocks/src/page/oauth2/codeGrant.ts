/*
 * Carries out the browser's part of the authorization code grant with PKCE. It fills the variables
 * in the settings, builds the sign-in address and waits for the answer on the `authorize` channel.
 * The address carries only the hash of the verifier; the verifier itself is among the returned
 * fields, for the token request.
 */
import { keepLiteral, readLiteral, referenceNames } from '@pelmor/sdk';
import type { Authorization, AuthorizationAnswer } from '../../shared/authorization';
import { bridge, customFields, type Field, type TokenClient } from './TokenClient';
import { base64Url, sha256 } from './tokens';

export const coreChannel = (name: string): string => `ext:pelmor-request-blocks:${name}`;

/**
 * 32 bytes make 43 characters in base64url without padding, the shortest verifier that PKCE
 * allows.
 */
const randomText = () => base64Url(crypto.getRandomValues(new Uint8Array(32)));

/** Has the user sign in with the browser, and gives the fields that exchange the code for a token. */
export async function codeGrant(
  { config }: TokenClient,
  filePath: string | undefined,
  id: string,
  signal: AbortSignal,
): Promise<Field[]> {
  // Text without `{{` needs no call over the bridge. A reference that is still there after filling
  // ends the sign-in with its name, before a browser opens.
  const fill = async (text: string) => {
    const filled = text.includes('{{') ? await bridge().env.replaceVariables(text, filePath) : text;
    const [missing] = referenceNames(filled);
    if (missing !== undefined) throw new Error(`No value for {{${missing}}}.`);
    return readLiteral(filled);
  };
  const authUrl = await fill(config.authUrl);
  if (!URL.canParse(authUrl) || !/^https?:\/\//i.test(authUrl))
    throw new Error('Fill in the auth_url, with its http:// or https://.');
  const address = new URL(authUrl);
  const callbackUrl = await fill(config.callbackUrl);
  // A state from the settings is used as given; an empty one gives way to a new random text for
  // each sign-in.
  const state = (await fill(config.state)) || randomText();
  const verifier = randomText();

  for (const [name, value] of customFields(config)) address.searchParams.append(name, await fill(value));
  const parameters = {
    response_type: 'code',
    client_id: await fill(config.clientId),
    redirect_uri: callbackUrl,
    scope: await fill(config.scope),
    state,
    code_challenge: await sha256(verifier),
    code_challenge_method: 'S256',
  };
  // `set` replaces a custom parameter of the same name, so a custom `client_id` loses to the
  // setting. Empty values are skipped, and a custom `scope` survives when the setting has none.
  for (const [name, value] of Object.entries(parameters)) if (value) address.searchParams.set(name, value);

  // Filling the settings takes several awaits. A cancel during them has to stop here, before the
  // request goes out.
  signal.throwIfAborted();
  const authorization: Authorization = { id, authorizeUrl: address.href, callbackUrl, state };
  const answer = (await bridge().ipc.invoke(coreChannel('authorize'), authorization)) as AuthorizationAnswer;
  if ('problem' in answer) throw new Error(answer.problem);
  // The token request must repeat the same `redirect_uri` as the sign-in, so both use the filled
  // `callbackUrl`.
  return Object.entries({
    grant_type: 'authorization_code',
    code: keepLiteral(answer.code),
    redirect_uri: keepLiteral(callbackUrl),
    code_verifier: verifier,
  });
}

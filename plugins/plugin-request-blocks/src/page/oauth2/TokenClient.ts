import {
  keepLiteral,
  type OAuth2Credentials,
  type RequestScope,
  type RequestState,
  type RequestVariables,
  readLiteral,
  referenceNames,
  replaceReferences,
  valueToText,
} from '@pelmor/sdk';
import type { Bridge } from '@pelmor/sdk/ui';
import { ownerOf, readTokenAnswer, type Token, tokenVariables } from './tokens';

export type Field = [name: string, value: string];

export function bridge(): Bridge {
  if (!window.bridge) throw new Error('The window has no connection to the application.');
  return window.bridge;
}

/** `audience=api&prompt=login`, or a record of names and values. */
export function customFields({ customParams }: OAuth2Credentials): Field[] {
  if (typeof customParams === 'string') return [...new URLSearchParams(customParams.trim())];
  return Object.entries(customParams ?? {}).map(([name, value]) => [name, valueToText(value)]);
}

/** Asks for the tokens of one project and environment, whatever the window shows by the time that they arrive. */
export class TokenClient {
  private constructor(
    readonly config: OAuth2Credentials,
    readonly variables: RequestVariables,
    readonly owner: string,
    private readonly metadata: RequestState['metadata'],
  ) {}

  /** Without a scope, for what the window has chosen now. */
  static async open(
    config: OAuth2Credentials,
    requestFilePath?: string,
    scope?: RequestScope,
    scriptVariables?: Record<string, unknown>,
  ): Promise<TokenClient> {
    const variables = await bridge().request.readVariables(requestFilePath, scope);
    if (!variables.scope.projectFolder) throw new Error('Tokens are kept in a project. Open a folder first.');
    if (variables.missing) throw new Error(variables.missing);
    if (!config.tokenUrl) throw new Error('Fill in the token_url.');
    // A redirect would hand the secrets in the body to another server.
    const metadata = { requestFilePath, scriptVariables, follow_redirects: false };
    return new TokenClient(config, variables, await ownerOf(config, variables), metadata);
  }

  /** The grants that need no browser. */
  grantFields(): Field[] {
    const { grantType, username, password, scope } = this.config;
    if (grantType !== 'client_credentials' && grantType !== 'password')
      throw new Error(`The grant "${grantType}" isn't offered. Choose another one.`);
    return Object.entries({
      grant_type: grantType,
      ...(grantType === 'password' && { username, password }),
      ...(scope && { scope }),
    });
  }

  /** Requests a token and stores it. `kept` is the refresh token that stays when the answer has none. */
  async request(
    fields: Field[],
    id = crypto.randomUUID() as string,
    kept: string | null = null,
  ): Promise<Token> {
    const { scope } = this.variables;
    const askedAt = Date.now();
    const reply = await bridge().request.sendSecure(this.build(fields), undefined, {
      id,
      scope,
      isQuiet: true,
    });
    if (!reply.status) throw new Error(reply.error || reply.statusText || "The token_url didn't answer.");
    const token = readTokenAnswer(reply.status, new TextDecoder().decode(reply.body ?? undefined), askedAt);
    token.refresh_token ??= kept;
    await bridge().request.saveVariables(
      tokenVariables(this.config.variablePrefix, this.owner, token),
      scope,
    );
    return token;
  }

  async renew({ refresh_token }: Token): Promise<Token> {
    const needsBrowser = this.config.grantType === 'authorization_code';
    if (refresh_token) {
      const fields = { grant_type: 'refresh_token', refresh_token: keepLiteral(refresh_token) };
      try {
        return await this.request(Object.entries(fields), undefined, refresh_token);
      } catch (failure) {
        // A refresh token ends, too. The other grants get a new one without the user.
        if (needsBrowser) throw failure;
      }
    } else if (needsBrowser) throw new Error('The server gave no refresh token.');
    return this.request(this.grantFields());
  }

  private build(fields: Field[]): RequestState {
    const { tokenUrl, clientId, clientSecret, clientAuthMethod } = this.config;
    const isBasic = clientAuthMethod === 'client_secret_basic';
    const client = Object.entries(isBasic ? {} : { client_id: clientId, client_secret: clientSecret });
    const login = { username: this.formEncode(clientId), password: this.formEncode(clientSecret) };
    return {
      method: 'POST',
      url: tokenUrl,
      headers: [{ key: 'Accept', value: 'application/json', enabled: true }],
      contentType: 'application/x-www-form-urlencoded',
      bodyParams: [...fields, ...client.filter(([, value]) => value), ...customFields(this.config)].map(
        ([key, value]) => ({ key, value, enabled: true }),
      ),
      auth: isBasic ? { enabled: true, type: 'basic-auth', config: login } : undefined,
      metadata: this.metadata,
    };
  }

  /** RFC 6749 encodes both parts before it joins them. What only the sender can fill is left to the sender. */
  private formEncode(text: string): string {
    const filled = replaceReferences(text, {
      ...this.variables,
      scriptVariables: this.metadata?.scriptVariables,
    });
    if (referenceNames(filled).length > 0) return text;
    return new URLSearchParams([['', readLiteral(filled)]]).toString().slice(1);
  }
}

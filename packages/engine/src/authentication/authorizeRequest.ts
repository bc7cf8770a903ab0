import type { RequestAuth, RequestAuthConfigs } from '@pelmor/contract';
import { getHeader } from '../request/getHeader';
import { readLiteral } from '../variables/literalText';
import { assertResolved, type ReplaceVariables } from '../variables/unresolvedVariables';
import { base64 } from './base64';
import { oauth1Header } from './oauth1';

/** A request as it goes out: every variable filled, every parameter in the URL. */
export interface OutgoingRequest {
  method: string;
  url: string;
  headers: Readonly<Record<string, string>>;
  /** Absent where the body is read from files while it is sent. */
  body?: string | Uint8Array | null;
  /** The SHA-256 of the whole body in hexadecimal digits; without it `body` is all there is. */
  hashBody?(): Promise<string>;
}

const refusals = { ntlm: 'NTLM', hawk: 'Hawk', 'atlassian-asap': 'Atlassian ASAP', netrc: '.netrc' };

/** Fills the variables of the credentials; a name without a value stops the request before they are encoded. */
export async function fillCredentials(auth: RequestAuth, replace: ReplaceVariables): Promise<RequestAuth> {
  if (!auth.config) return auth;
  const filled: [string, unknown][] = [];
  for (const [name, value] of Object.entries(auth.config))
    filled.push([name, typeof value === 'string' ? await replace(value) : value]);
  assertResolved(...filled.map(([, value]) => (typeof value === 'string' ? value : '')));
  const config = filled.map(([name, value]) => [
    name,
    typeof value === 'string' ? readLiteral(value) : value,
  ]);
  return splitLogin({ ...auth, config: Object.fromEntries(config) } as RequestAuth);
}

/** curl's `-u {{credentials}}` has both in one variable. A user's name can't hold a colon. */
function splitLogin(auth: RequestAuth): RequestAuth {
  if ((auth.type !== 'basic-auth' && auth.type !== 'digest-auth') || !auth.config || auth.config.password)
    return auth;
  const [username, ...password] = auth.config.username.split(':');
  return { ...auth, config: { ...auth.config, username, password: password.join(':') } } as RequestAuth;
}

/**
 * The headers that carry the filled credentials of a finished request. A request that already has an
 * `Authorization` header keeps it. A kind that can't be sent is refused with the reason.
 */
export async function authorizeRequest(
  auth: RequestAuth,
  request: OutgoingRequest,
): Promise<Record<string, string>> {
  if (!auth.enabled || !auth.config) return {};
  if (getHeader(request.headers, 'Authorization') !== undefined) return {};
  switch (auth.type) {
    case 'basic-auth':
      return { Authorization: `Basic ${base64(`${auth.config.username}:${auth.config.password}`)}` };
    case 'oauth1':
      return { Authorization: await oauth1Header(auth.config, request) };
    case 'aws-signature':
      return signForAws(auth.config, request);
    case 'bearer-token':
    case 'api-key':
    case 'oauth2':
      // Among the request's headers or parameters from the start.
      return {};
    case 'digest-auth':
      // With any other request, `addCredentials` answers the server's challenge.
      throw new Error(
        "Digest authentication can't open a WebSocket, gRPC, subscription or MCP session. Choose another kind in the auth block.",
      );
    case 'unknown':
      throw new Error(
        `"${auth.config.authType}" is no kind of authentication. Choose another kind in the auth block.`,
      );
    default:
      throw new Error(
        `${refusals[auth.type]} authentication can't be sent. Choose another kind in the auth block, or write the Authorization header yourself.`,
      );
  }
}

async function signForAws(
  { accessKey, secretKey, region, service }: RequestAuthConfigs['aws-signature'],
  { method, url, headers, body, hashBody }: OutgoingRequest,
): Promise<Record<string, string>> {
  const given = Object.entries(headers).filter(([name]) => name.toLowerCase().startsWith('x-amz-'));
  // The one service that takes unsigned bodies, which spares reading a large file twice.
  const signsBody = service !== 's3' && hashBody && body === undefined;
  if (signsBody) given.push(['x-amz-content-sha256', await hashBody()]);
  const { AwsV4Signer } = await import('aws4fetch');
  const signer = new AwsV4Signer({
    accessKeyId: accessKey,
    secretAccessKey: secretKey,
    region,
    service,
    method,
    url,
    headers: given,
    body: body as string | Uint8Array<ArrayBuffer> | undefined,
  });
  // The signer knows only the URL's host, but the server checks the `Host` header as it arrives.
  const host = getHeader(headers, 'Host');
  if (host) signer.canonicalHeaders = signer.canonicalHeaders.replace(/^host:.*/m, () => `host:${host}`);
  const signed = await signer.sign();
  // Those that the request has, such as the token of temporary credentials, must not arrive twice.
  const present = Object.keys(headers).map((name) => name.toLowerCase());
  return Object.fromEntries([...signed.headers].filter(([name]) => !present.includes(name)));
}

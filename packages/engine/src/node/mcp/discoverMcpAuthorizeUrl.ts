import { limitedFetch } from '../http/limitSize';

/** Where the user can authorise this program, as far as the server tells; nothing when it doesn't. */
export async function discoverMcpAuthorizeUrl(serverUrl: string): Promise<string | undefined> {
  try {
    const resource = await readJson('/.well-known/oauth-protected-resource', serverUrl);
    const server = resource?.authorization_servers?.[0];
    if (!server) return undefined;
    const metadata = await readJson('/.well-known/oauth-authorization-server', server);
    return metadata && (metadata.authorization_endpoint || server);
  } catch {
    return undefined;
  }
}

interface OAuthMetadata {
  authorization_servers?: string[];
  authorization_endpoint?: string;
}

async function readJson(path: string, base: string): Promise<OAuthMetadata | undefined> {
  const response = await limitedFetch()(new URL(path, base), { signal: AbortSignal.timeout(15_000) });
  return response.ok ? ((await response.json()) as OAuthMetadata) : undefined;
}

import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

export interface McpOAuthToken {
  access_token: string;
  token_type?: string;
  /** Seconds since 1970; absent for a token that doesn't expire. */
  expiresAt?: number;
}

/** The tokens that a login has left in the user's home folder, by server origin. The file is only read. */
export async function readMcpOAuthTokens(): Promise<Record<string, McpOAuthToken>> {
  try {
    const file = JSON.parse(await readFile(join(homedir(), '.pelmor', 'mcp-client-oauth.json'), 'utf8'));
    return file?.tokens ?? {};
  } catch {
    return {};
  }
}

export async function getMcpOAuthToken(url: string): Promise<McpOAuthToken | undefined> {
  const tokens = await readMcpOAuthTokens();
  const origin = URL.canParse(url) ? new URL(url).origin : url;
  const token = Object.hasOwn(tokens, origin) ? tokens[origin] : undefined;
  if (!token?.access_token) return undefined;
  const now = Math.floor(Date.now() / 1000);
  return token.expiresAt === undefined || token.expiresAt >= now ? token : undefined;
}

// What the page and the core part tell each other about the code grant of OAuth 2.

export interface Authorization {
  /** Names the wait for `cancel`. */
  id: string;
  /** Opened in the system's browser. */
  authorizeUrl: string;
  callbackUrl: string;
  state: string;
}

/** Failures are answers, too: a rejected call would be logged with the server's text. */
export type AuthorizationAnswer = { code: string } | { problem: string };

/** The `error` and `error_description` of a server's answer as one text. */
export const describeOAuthError = (error: string, description?: string | null): string =>
  description ? `${error}: ${description}` : error;

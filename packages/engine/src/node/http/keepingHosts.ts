import type { Agent, IncomingMessage } from 'node:http';

/** A connection that is still open so long after its answer was no empty promise. */
const PROOF_MS = 100;

/**
 * The hosts that keep connections open. Many close them after each answer, some of those that promise to keep them, too,
 * and a request on its way through a connection that closes is lost.
 */
const keeping = new Set<string>();
/** Those whose promise is being tried, each on one connection. */
const tried = new Set<string>();

export const keepsConnections = (host: string): boolean => keeping.has(host);

export const noteLostConnection = (host: string): boolean => keeping.delete(host);

/** `own` is the agent that has only this answer's connection, which is closed once it is no longer needed. */
export function tryPromise(host: string, response: IncomingMessage, own: Agent | undefined): void {
  const { socket, headers } = response;
  const isTried = /keep-alive/i.test(headers.connection ?? '') && !keeping.has(host) && !tried.has(host);
  if (isTried) tried.add(host);
  response.once('close', () => {
    if (!isTried) return own?.destroy();
    setTimeout(() => {
      tried.delete(host);
      if (!socket.destroyed) keeping.add(host);
      own?.destroy();
    }, PROOF_MS).unref();
  });
}

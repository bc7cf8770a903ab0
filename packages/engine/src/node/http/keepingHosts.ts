import type { Agent, IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';

/** Whoever keeps an unused connection for so long keeps it until somebody needs it. */
const longEnough = 1000;

/**
 * For how many milliseconds each host was seen to keep a connection after its answer. Many close them at once or soon,
 * some of those that promise to keep them, too, and a request on its way through a connection that closes is lost.
 */
const keptFor = new Map<string, number>();
/** The hosts that are being watched, each on one connection. */
const watched = new Set<string>();
const firstAnswers = new WeakMap<Socket, { host: string; time: number }>();

export const keepsConnections = (host: string): boolean => keptFor.has(host);

export const noteLostConnection = (host: string): boolean => keptFor.delete(host);

/** Closes the agent's unused connections to a host when one of them is so old that the host may be closing it. */
export function closeDoubtful({ freeSockets }: Agent, host: string): void {
  const kept = keptFor.get(host) ?? 0;
  if (kept >= longEnough) return;
  const sockets = Object.values(freeSockets).flatMap((list) => list ?? []);
  const unused = sockets.filter((socket) => firstAnswers.get(socket)?.host === host);
  // The other half of the time is for the request's way.
  const oldest = performance.now() - kept / 2;
  if (unused.some((socket) => (firstAnswers.get(socket)?.time ?? 0) < oldest))
    for (const socket of unused) socket.destroy();
}

/**
 * Learns how a host treats its connections from an answer that came after `delay` milliseconds. `own` is the agent that
 * has only this answer's connection, which is closed once it is no longer needed.
 */
export function watchConnection(
  host: string,
  response: IncomingMessage,
  delay: number,
  own: Agent | undefined,
): void {
  const { socket, headers } = response;
  if (!firstAnswers.has(socket)) firstAnswers.set(socket, { host, time: performance.now() });
  if (!own) return;
  const isWatched = /keep-alive/i.test(headers.connection ?? '') && !watched.has(host);
  if (isWatched) watched.add(host);

  const watch = (time: number) => {
    // Not before what has arrived meanwhile was read.
    const look = () => {
      if (socket.readable) keptFor.set(host, time);
      if (socket.readable && time < longEnough) return watch(2 * time);
      watched.delete(host);
      own.destroy();
    };
    setTimeout(() => setImmediate(look), time).unref();
  };
  response.once('close', () => (isWatched ? watch(50 + 2 * delay) : own.destroy()));
}

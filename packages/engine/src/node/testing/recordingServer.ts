/*
 * Starts an HTTP or HTTPS server that reads each request to its end, stores it and only then lets
 * the test's callback answer. The `requests` array is handed out while still being filled, so a
 * test reads it after its calls.
 */
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http';
import { createServer as createTlsServer, type ServerOptions } from 'node:https';
import { buffer } from 'node:stream/consumers';
import { listenLocally } from './listenLocally';

export interface RecordedRequest {
  method: string;
  target: string;
  /**
   * Pairs instead of an object, so that order, letter case and repeated names survive.
   */
  headers: [name: string, value: string][];
  body: Buffer;
}

export interface RecordingServer {
  host: string;
  requests: RecordedRequest[];
}

type Respond = (request: RecordedRequest, response: ServerResponse) => void;

/** A real server for one test, which keeps every request as it came off the wire. */
export async function recordingServer(
  respond: Respond = (_request, response) => response.end('{}'),
  tls?: ServerOptions,
): Promise<RecordingServer> {
  const requests: RecordedRequest[] = [];
  const listener: RequestListener = async (incoming, response) => {
    const request = await record(incoming);
    requests.push(request);
    respond(request, response);
  };
  const server = tls ? createTlsServer(tls, listener) : createServer(listener);
  return { host: `127.0.0.1:${await listenLocally(server)}`, requests };
}

async function record(incoming: IncomingMessage): Promise<RecordedRequest> {
  const headers: RecordedRequest['headers'] = [];
  // Node lists raw headers flat, as name, value, name, value, so each step takes two.
  for (let at = 0; at < incoming.rawHeaders.length; at += 2)
    headers.push([incoming.rawHeaders[at] ?? '', incoming.rawHeaders[at + 1] ?? '']);
  return {
    method: incoming.method ?? '',
    target: incoming.url ?? '',
    headers,
    body: await buffer(incoming),
  };
}

/**
 * Gives one value per occurrence of the header, in the order sent, and an empty list when it is
 * missing.
 */
export const headerValues = ({ headers }: RecordedRequest, name: string): string[] =>
  headers.filter(([key]) => key.toLowerCase() === name.toLowerCase()).map(([, value]) => value);

/*
 * Sends plain requests on to the absolute URL in their request line, and turns CONNECT requests
 * into a tunnel of raw bytes. Both paths record the target before they open the onward connection,
 * so a failed attempt is listed too.
 */
import { createServer, request } from 'node:http';
import { connect } from 'node:net';
import { listenLocally } from './listenLocally';

/** A small HTTP proxy for one test; `seen` lists what it was asked for, with the credentials given. */
export async function forwardProxy() {
  const seen: [target: string, credentials: string | undefined][] = [];
  const server = createServer((incoming, response) => {
    seen.push([incoming.url ?? '', incoming.headers['proxy-authorization']]);
    const onward = request(
      incoming.url ?? '',
      { method: incoming.method, headers: incoming.headers },
      (answer) => {
        response.writeHead(answer.statusCode ?? 0, answer.headers);
        answer.pipe(response);
      },
    );
    incoming.pipe(onward);
  });
  server.on('connect', (incoming, socket, head) => {
    seen.push([`CONNECT ${incoming.url}`, incoming.headers['proxy-authorization']]);
    const [host, port] = (incoming.url ?? '').split(':');
    const onward = connect(Number(port), host, () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      // Bytes that arrived right behind the CONNECT headers are no longer in the socket's stream,
      // so they must go out before the pipes start.
      onward.write(head);
      onward.pipe(socket).pipe(onward);
    });
    onward.on('error', () => socket.destroy());
    socket.on('error', () => onward.destroy());
  });
  return { port: await listenLocally(server), seen };
}

import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import { type Authorization, describeOAuthError } from '../shared/authorization';

const LONGEST_WAIT_MS = 5 * 60_000;

/** A browser may take "localhost" for either. */
const loopbackAddresses = new Map([
  ['localhost', ['127.0.0.1', '::1']],
  ['127.0.0.1', ['127.0.0.1']],
  ['[::1]', ['::1']],
]);

export interface Surroundings {
  openBrowser(address: string): Promise<void>;
  signal: AbortSignal;
}

/**
 * Opens the browser and listens for the code that it brings back. Every web page and every program of the machine can
 * reach the port, so a code counts only with the right state. The port is free again when this settles.
 */
export async function waitForCode(
  { authorizeUrl, callbackUrl, state }: Authorization,
  { openBrowser, signal }: Surroundings,
): Promise<string> {
  const callback = URL.parse(callbackUrl);
  const addresses = callback?.protocol === 'http:' && loopbackAddresses.get(callback.hostname);
  if (!callback || !addresses)
    throw new Error(
      'The callback_url must be an address of this machine, such as http://127.0.0.1:8765/callback.',
    );

  const servers: Server[] = [];
  let timer: NodeJS.Timeout | undefined;
  try {
    return await new Promise<string>((resolve, reject) => {
      const fail = (reason: string) => reject(new Error(reason));
      const listener: RequestListener = (request, response) => {
        const answer = (status: number, text: string, then?: () => void) => {
          response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8', Connection: 'close' });
          response.once('close', () => then?.()).end(text);
        };
        const asked = URL.parse(request.url ?? '', callback.href);
        const given = (name: string) => asked?.searchParams.get(name);
        const [code, error] = [given('code'), given('error')];
        if (asked?.pathname !== callback.pathname || !(code || error)) answer(404, 'Not found.');
        else if (given('state') !== state)
          answer(400, 'This answer has a wrong state, so Pelmor ignores it. Sign in again from there.', () =>
            fail('An answer with a wrong state was ignored. Press "Get token" to sign in again.'),
          );
        else if (error)
          answer(200, 'The sign-in was refused. Pelmor shows the reason.', () =>
            fail(describeOAuthError(error, given('error_description'))),
          );
        else answer(200, 'You can close this tab and go back to Pelmor.', () => resolve(code ?? ''));
      };
      timer = setTimeout(fail, LONGEST_WAIT_MS, 'The browser brought no answer within five minutes.');
      listen(servers, listener, addresses, Number(callback.port || 80))
        .then(() => {
          signal.throwIfAborted();
          signal.addEventListener('abort', () => reject(signal.reason));
          return openBrowser(authorizeUrl);
        })
        .catch(reject);
    });
  } finally {
    clearTimeout(timer);
    for (const server of servers) server.close().closeAllConnections();
  }
}

async function listen(servers: Server[], listener: RequestListener, addresses: string[], port: number) {
  for (const address of addresses) {
    try {
      const server = createServer(listener).listen(port, address);
      await once(server, 'listening');
      servers.push(server);
    } catch (failure) {
      const { code } = failure as NodeJS.ErrnoException;
      if (code === 'EADDRINUSE')
        throw new Error(
          `Port ${port} is taken by another program. End that, or choose another callback_url.`,
        );
      // With one address at hand, the machine merely has no IPv6.
      if (servers.length === 0)
        throw new Error(`Port ${port} of the callback_url can't be opened (${code}).`);
    }
  }
}

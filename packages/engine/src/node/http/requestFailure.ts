import { messageOf } from '@pelmor/contract';
import { networkFailurePrefix } from '../../request/networkFailurePrefix';
import type { Dispatcher } from './buildDispatcher';

/** A request that got no usable answer. `code` is the system's or the TLS library's code for it. */
export class RequestFailure extends Error {
  override readonly name = 'RequestFailure';
  readonly code?: string;

  constructor(error: unknown, url: URL, { proxy }: Pick<Dispatcher, 'proxy'> = {}) {
    const way = proxy ? ` through the proxy ${proxy.host}:${proxy.port}` : '';
    super(`${networkFailurePrefix}${url.host}${way} failed: ${reasonOf(error)}`);
    this.code = codeOf(error);
  }
}

/** A host with several addresses fails with one error for each of them and no text of its own. */
function reasonOf(error: unknown): string {
  if (error instanceof AggregateError) return [...new Set(error.errors.map(reasonOf))].join('; ');
  let message = messageOf(error);
  // Node's word for a connection that the server ended sounds as if the user had done it.
  if (message === 'aborted') message = 'the connection ended inside the response';
  if (/^(Z_|ERR__ERROR_)/.test(codeOf(error) ?? ''))
    message = "the response isn't packed as its Content-Encoding header says";
  if (isHttp2(error)) return 'the server answered in HTTP/2, and only HTTP/1.1 is spoken here';
  const text = withoutTlsSource(message);
  const code = codeOf(error);
  return code && !text.includes(code) ? `${text} (${code})` : text;
}

/** Each HTTP/2 connection begins with a frame of settings, whoever it is that speaks. */
function isHttp2(error: unknown): boolean {
  const answer = error instanceof Error && 'rawPacket' in error ? error.rawPacket : undefined;
  return answer instanceof Uint8Array && answer[0] === 0 && answer.subarray(3, 9).join() === '4,0,0,0,0,0';
}

/** The TLS library's texts name its own source files; only their last words help. */
export const withoutTlsSource = (message: string): string =>
  message.replace(/(write EPROTO )?[\dA-F]+:error:[^:]*:SSL routines:[^:]*:([^:]+):\S*\s*/, 'TLS error, $2');

const codeOf = (error: unknown): string | undefined =>
  error instanceof Error && 'code' in error && typeof error.code === 'string' ? error.code : undefined;

import { getHeader } from '../../request/getHeader';
import { deleteHeader, type HeaderRecord } from './headers';

const NAME = 'Sec-WebSocket-Protocol';

/** Takes them out of the headers. Left there, the library would refuse the server's choice as one that nobody offered. */
export function takeSubprotocols(headers: HeaderRecord): string[] {
  const offered = getHeader(headers, NAME)?.match(/[^\s,]+/g) ?? [];
  deleteHeader(headers, NAME);
  return offered;
}

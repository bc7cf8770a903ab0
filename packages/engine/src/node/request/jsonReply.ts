import type { HttpReply } from '@pelmor/contract';
import { stringifyExactJson } from '../../capture/exactJson';
import type { HttpKindResult } from './sendTypes';

type Parts = Pick<HttpReply, 'status' | 'statusText' | 'error' | 'protocol' | 'requestMeta'> & {
  body: object;
};

/** What another protocol gave, told like an HTTP response. */
export const jsonReply = ({ body, ...reply }: Parts): HttpKindResult => ({
  kind: 'http',
  ...reply,
  headers: [['content-type', 'application/json']],
  body: Buffer.from(stringifyExactJson(body, 2)),
});

import { createHash } from 'node:crypto';
import type { RequestAuth } from '@pelmor/contract';
import { authorizeRequest } from '../../authentication/authorizeRequest';
import { digestAuthorization } from '../http/digestAuthorization';
import type { RequestContent } from '../http/exchange';
import { type HeaderRecord, hasHeader } from '../http/headers';
import type { AnswerChallenge } from '../http/sendHttp';

interface FinishedRequest {
  method: string;
  url: string;
  headers: HeaderRecord;
  content?: RequestContent;
}

/**
 * Adds the headers of filled credentials that are encoded or signed, which needs the request as it goes out. Digest
 * credentials wait for the server's challenge: what answers it is given back.
 */
export async function addCredentials(
  auth: RequestAuth,
  { content, ...request }: FinishedRequest,
): Promise<AnswerChallenge | undefined> {
  if (auth.type === 'digest-auth') {
    const { enabled, config } = auth;
    if (!enabled || !config || hasHeader(request.headers, 'Authorization')) return undefined;
    return (challenges, sent) => digestAuthorization(config, challenges, sent);
  }
  const body = content instanceof Uint8Array ? content : undefined;
  const hashBody = async () => {
    const hash = createHash('sha256');
    if (content instanceof Uint8Array) hash.update(content);
    else if (content) for await (const piece of content.read()) hash.update(piece);
    return hash.digest('hex');
  };
  Object.assign(request.headers, await authorizeRequest(auth, { ...request, body, hashBody }));
  return undefined;
}

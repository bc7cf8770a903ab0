import { createHash } from 'node:crypto';
import type { RequestAuth } from '@pelmor/contract';
import { authorizeRequest, fillCredentials } from '../../authentication/authorizeRequest';
import type { ReplaceVariables } from '../../variables/unresolvedVariables';
import type { RequestContent } from '../http/exchange';
import type { HeaderRecord } from '../http/headers';

export interface FinishedRequest {
  method: string;
  url: string;
  headers: HeaderRecord;
  content?: RequestContent;
}

/** Adds the headers of credentials that are encoded or signed, which needs the request as it goes out. */
export async function addCredentials(
  auth: RequestAuth,
  { content, ...request }: FinishedRequest,
  replace: ReplaceVariables,
): Promise<void> {
  const filled = await fillCredentials(auth, replace);
  const body = content instanceof Uint8Array ? content : undefined;
  const hashBody = async () => {
    const hash = createHash('sha256');
    if (content instanceof Uint8Array) hash.update(content);
    else if (content) for await (const piece of content.read()) hash.update(piece);
    return hash.digest('hex');
  };
  Object.assign(request.headers, await authorizeRequest(filled, { ...request, body, hashBody }));
}

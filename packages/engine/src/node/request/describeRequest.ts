import type { RequestState } from '@pelmor/contract';
import type { ReplaceVariables } from '../../variables/unresolvedVariables';
import type { HeaderRecord } from '../http/headers';
import { buildContent } from './buildContent';
import { resolveRequest } from './resolveRequest';

export interface RequestDescription {
  url: string;
  headers: HeaderRecord;
  body: string | null;
}

/** What the record of a request (`requestMeta`) says of its texts, without sending it or opening its files. */
export async function describeRequest(
  state: RequestState,
  replaceVar: ReplaceVariables,
): Promise<RequestDescription> {
  const resolved = await resolveRequest(state, replaceVar);
  const readFile = async () => ({ size: 0, read: async function* () {} });
  const { summary } = await buildContent(state, state.method || 'GET', resolved, { readFile });
  return { url: resolved.url, headers: resolved.headers, body: summary };
}

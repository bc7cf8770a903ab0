/*
 * Sends a resolved request to the kind of session that its protocol asks for: a GraphQL
 * subscription, a gRPC session, or otherwise a WebSocket. Whatever reply comes back gets the names
 * of the credentials used, if it describes the request at all.
 */
import type { SecureRequestReply, UserSettings } from '@pelmor/contract';
import { buildDispatcher, type Handoff } from '@pelmor/engine/node';
import type { ShellPage } from '@pelmor/shell';
import { registerGraphqlSubscription } from './graphqlSubscriptions';
import { prepareGrpcSession } from './grpcSessions';
import { registerWebSocketSession, suppressDuplicate } from './webSocketSessions';

interface Sender {
  page: ShellPage;
  settings: UserSettings;
  projectFolder?: string;
  /** Tells two sections with one address apart. */
  section?: string;
}

/** Keeps a resolved request as a session, and answers with the id by which its page drives it. */
export async function startSession(handoff: Handoff, sender: Sender): Promise<SecureRequestReply> {
  const reply = await register(handoff, sender);
  // A refusal may have no requestMeta, and then there is nothing to add to.
  if (reply.requestMeta) reply.requestMeta.credentialNames = handoff.credentialNames;
  return reply;
}

async function register(
  handoff: Handoff,
  { page, settings, projectFolder, section }: Sender,
): Promise<SecureRequestReply> {
  const { protocol, resolvedUrl: url, resolvedHeaders: headers, requestState } = handoff;
  if (protocol === 'graphql-subscription') return registerGraphqlSubscription(handoff, page);
  if (protocol === 'grpc' || protocol === 'grpcs')
    return prepareGrpcSession(handoff, settings, projectFolder, page);
  // A suppressed repeat answers at once and registers no second session. Encoding the pair as JSON
  // keeps section and address from running together, and a missing section counts as null.
  return (
    suppressDuplicate(JSON.stringify([section, requestState.url]), requestState) ??
    registerWebSocketSession(url, { headers, ...buildDispatcher(settings, url) }, page)
  );
}

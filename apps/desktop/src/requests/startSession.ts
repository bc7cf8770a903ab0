import type { SecureRequestReply, UserSettings } from '@pelmor/contract';
import type { Handoff } from '@pelmor/engine/node';

const sessionKinds: Record<Handoff['protocol'], string> = {
  ws: 'WebSocket sessions',
  wss: 'WebSocket sessions',
  grpc: 'gRPC calls',
  grpcs: 'gRPC calls',
  'graphql-subscription': 'GraphQL subscriptions',
};

/** Where a session manager takes a resolved request and answers with the id of its session. */
export async function startSession(
  { protocol }: Handoff,
  _settings: UserSettings,
  _projectFolder: string | undefined,
): Promise<SecureRequestReply> {
  throw new Error(`${sessionKinds[protocol]} aren't available in this version yet.`);
}

/*
 * Registers GraphQL subscriptions and answers the channels that connect and close them.
 * Registering opens no connection: it reads the operation, derives an id, ends a running
 * subscription with that id and stores a new session. The page then connects by that id, and the
 * shared `sessions` table links the two steps. A session that ends removes itself through
 * `forget`, after which its id has to be registered anew.
 */
import { createHash } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { type SubscriptionReply, subscriptionChannels } from '@pelmor/contract';
import { parseExactJson, stringifyExactJson } from '@pelmor/engine';
import type { Handoff } from '@pelmor/engine/node';
import type { ShellPage } from '@pelmor/shell';
import { registerChannels } from '../../ipc/registerChannels';
import { messageOf } from '../../log/appLogger';
import { broadcastToWindows } from './SessionHistory';
import { SessionTable } from './SessionTable';
import { type GraphqlSubscriptionConfig, SubscriptionSession } from './SubscriptionSession';

/** Lets the server see the old subscription end before the new one begins. */
const WAIT_AFTER_REPLACING_MS = 500;

const sessions = new SessionTable<SubscriptionSession>();

function readOperation(body = ''): Pick<GraphqlSubscriptionConfig, 'query' | 'variables'> {
  try {
    const { query, variables } = parseExactJson(body) as Partial<GraphqlSubscriptionConfig>;
    // A blank query counts as none and falls through to the last error; missing or null variables
    // become an empty object.
    if (typeof query === 'string' && query.trim()) return { query, variables: variables ?? {} };
  } catch (failure) {
    throw new Error(`The subscription's query and variables are not valid JSON: ${messageOf(failure)}`);
  }
  throw new Error('The subscription has no query.');
}

/** The same subscription to the same address takes the place of the one that runs. */
export async function registerGraphqlSubscription(
  { resolvedUrl: url, resolvedHeaders: headers, resolvedBody, requestState }: Handoff,
  page: ShellPage,
): Promise<SubscriptionReply> {
  const operation = readOperation(resolvedBody);
  // Headers aren't part of the id, so the same query with a new token replaces the running one,
  // while variables {"id":1} and {"id":2} run side by side. The exact JSON keeps long numbers that
  // differ only in their last digits apart.
  const hash = createHash('sha256').update(stringifyExactJson([url, operation]));
  const subscriptionId = `gql_${hash.digest('base64url').slice(0, 32)}`;
  const running = sessions.get(subscriptionId);
  // A session that was registered but never connected needs neither a close nor the wait.
  if (running?.isActive) {
    running.close('Replaced by new subscription');
    await wait(WAIT_AFTER_REPLACING_MS);
  }
  const forget = () => sessions.delete(subscriptionId);
  sessions.add(
    subscriptionId,
    new SubscriptionSession(subscriptionId, { url, headers, ...operation }, forget),
    page,
  );
  return {
    ok: true,
    status: 200,
    statusText: 'Subscription Ready',
    protocol: 'graphql',
    operationType: 'subscription',
    subscriptionId,
    headers: [],
    requestMeta: {
      url,
      method: requestState.method,
      headers: Object.entries(headers).map(([key, value]) => ({ key, value })),
    },
  };
}

export function registerSubscriptionChannels(): void {
  registerChannels(subscriptionChannels, {
    'connect-graphql-subscription': async (_event, subscriptionId) => {
      // Tells the windows and the caller alike. The two texts differ only where no session is
      // found.
      const refuse = (message: string, error = message) => {
        broadcastToWindows('graphql-subscription-error', { subscriptionId, message });
        return { error };
      };
      broadcastToWindows('graphql-subscription-clear', { subscriptionId, ts: Date.now() });
      const session = sessions.get(subscriptionId);
      if (!session) return refuse('No configuration found for this subscription', 'No configuration found');
      // `connected` means that the client was set up. Whether the server accepts comes later, as
      // an open, error or close event.
      return session.connect().then(
        () => ({ connected: true }) as const,
        (failure) => refuse(messageOf(failure) || 'Failed to connect'),
      );
    },
    'close-graphql-subscription': (_event, { subscriptionId, reason }) => {
      const session = sessions.get(subscriptionId);
      if (!session?.isActive) return { error: 'Subscription not found or not connected' };
      session.close(reason || 'User closed connection');
      return { closed: true };
    },
  });
}

/*
 * Runs a GraphQL subscription over its own WebSocket and turns what happens there into window
 * events. `connect` loads the library, builds a client whose socket keeps long numbers exact, and
 * subscribes; its handlers share one guard that drops what an abandoned client still reports.
 * `lastActivity` doubles as the active flag: connecting sets it, guarded events renew it,
 * `dispose` clears it.
 */
import type { Client, FormattedExecutionResult } from 'graphql-ws';
import { broadcastToWindows } from './SessionHistory';
import { IDLE_REASON, type Session } from './SessionTable';

export interface GraphqlSubscriptionConfig {
  url: string;
  query: string;
  variables: Record<string, unknown>;
  headers: Record<string, string>;
}

type GraphqlErrors = NonNullable<FormattedExecutionResult['errors']>;

function describeErrors(errors: GraphqlErrors): string {
  const lines = errors.map(({ message, path, locations: [place] = [] }) =>
    [
      message || 'Unknown error',
      path && `(path: ${path.join('.')})`,
      place && `at line ${place.line}, column ${place.column}`,
    ]
      .filter(Boolean)
      .join(' '),
  );
  return ['GraphQL Error:', ...lines].join('\n');
}

/** One GraphQL subscription on a connection of its own. Once it has ended it is forgotten. */
export class SubscriptionSession implements Session {
  lastActivity: number | undefined;
  private client?: Client;

  constructor(
    private readonly subscriptionId: string,
    private readonly config: GraphqlSubscriptionConfig,
    private readonly forget: () => void,
  ) {}

  get isActive(): boolean {
    return this.lastActivity !== undefined;
  }

  async connect(): Promise<void> {
    const { subscriptionId } = this;
    const { query, variables, headers } = this.config;
    const url = this.config.url.replace(/^http/i, 'ws').replace(/#.*/, '');
    this.lastActivity = Date.now();
    const [{ createClient }, { exactJsonSocket, PLACEHOLDER }] = await Promise.all([
      import('graphql-ws'),
      import('./exactJsonSocket'),
    ]);
    // `dispose` may have run while the modules loaded. Going on would open a connection for a
    // session that has already ended.
    if (!this.isActive) return;
    this.disposeClient();
    const { ExactJsonSocket, lastData } = exactJsonSocket(variables);
    const client = createClient({
      url,
      webSocketImpl: ExactJsonSocket,
      connectionParams: headers,
      retryAttempts: 0,
    });
    this.client = client;
    // A connection that was given up still reports its end, which must not hit the one that took its place.
    const whileCurrent =
      <Value>(handle: (value: Value) => void) =>
      (value: Value) => {
        if (this.client !== client) return;
        this.lastActivity = Date.now();
        handle(value);
      };
    const reportErrors = (error: GraphqlErrors) =>
      broadcastToWindows('graphql-subscription-error', {
        subscriptionId,
        message: describeErrors(error),
        error,
      });

    client.on(
      'connected',
      whileCurrent(() =>
        broadcastToWindows('graphql-subscription-open', { subscriptionId, url, protocol: 'graphql-ws' }),
      ),
    );
    // The library writes the placeholder into its JSON, and the socket swaps that text for the
    // exact variables as it sends the message.
    client.subscribe(
      { query, variables: PLACEHOLDER },
      {
        next: whileCurrent(({ data, errors }: FormattedExecutionResult) => {
          // A result that has both data and errors is reported as errors alone, and the
          // subscription goes on.
          if (errors?.length) reportErrors(errors);
          else broadcastToWindows('graphql-subscription-data', { subscriptionId, data, json: lastData() });
        }),
        error: whileCurrent((failure) => {
          // An array holds the server's GraphQL errors; anything else is treated as an event of
          // the socket.
          if (!Array.isArray(failure)) return this.lost(failure as SocketEvent);
          reportErrors(failure);
          this.close('Subscription rejected', 4400);
        }),
        complete: () =>
          whileCurrent(() => {
            broadcastToWindows('graphql-subscription-complete', { subscriptionId });
            this.forget();
          })(undefined),
      },
    );
  }

  private lost({ code, reason, message, error }: SocketEvent): void {
    // A numeric code marks a close event. An error event has none, so its text goes out first and
    // the close follows as 1006, the standard's code for a connection that ended without a close
    // frame.
    if (typeof code === 'number') {
      this.close(reason || 'Connection closed', code);
      return;
    }
    // A host with several addresses fails with one error for each, and no text of its own.
    const text = message || (error as AggregateError)?.errors?.[0]?.message || 'Failed to connect';
    broadcastToWindows('graphql-subscription-error', { subscriptionId: this.subscriptionId, message: text });
    this.close('Connection closed', 1006);
  }

  close(reason: string, code = 1000): void {
    this.forget();
    broadcastToWindows('graphql-subscription-close', { subscriptionId: this.subscriptionId, code, reason });
  }

  closeIdle(): void {
    this.close(IDLE_REASON);
  }

  dispose(): void {
    this.lastActivity = undefined;
    this.disposeClient();
  }

  private disposeClient(): void {
    const { client } = this;
    // Cleared before the client is disposed, so that the end this causes no longer passes the
    // guard in `connect`.
    this.client = undefined;
    // It rejects when the connection never opened.
    Promise.resolve(client?.dispose()).catch(() => {});
  }
}

/** The socket's close event, or its error event. */
interface SocketEvent {
  code?: unknown;
  reason?: string;
  message?: string;
  error?: unknown;
}

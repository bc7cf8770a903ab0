import type { HttpReply, RequestState } from '@pelmor/contract';
import type { ReplaceVariables } from '../../variables/unresolvedVariables';
import type { DispatcherChoice } from '../http/buildDispatcher';
import type { StreamedContent } from '../http/exchange';
import type { HeaderRecord } from '../http/headers';

/** What the sender needs from the program that it runs in. */
export interface SendSecureAdapter {
  /** Fills `{{name}}`, and leaves what it doesn't know as written. */
  replaceVar: ReplaceVariables;
  /** Opens a file that the request names. */
  readFile?(path: string): Promise<StreamedContent>;
  getDispatcher?(url: string): DispatcherChoice;
  followRedirects?: boolean;
  /** Tells environments apart: an MCP session belongs to one. */
  environment?: unknown;
  /** Closes the connection of an HTTP request under way. */
  signal?: AbortSignal;
  /** True for a run of many requests, which would otherwise spend most of its time on new connections. */
  keepConnections?: boolean;
  /** False where nothing can hold a session open: WebSocket and gRPC servers are then only tried once. */
  isDesktopApp?: boolean;
  /** True for an answer that Pelmor reads for itself, such as a token or a schema: it may be no longer than those are. */
  isQuiet?: boolean;
}

export type SessionProtocol = 'ws' | 'wss' | 'grpc' | 'grpcs' | 'graphql-subscription';

/** A request that its session manager goes on with. */
export interface Handoff {
  kind: 'handoff';
  protocol: SessionProtocol;
  resolvedUrl: string;
  resolvedHeaders: HeaderRecord;
  resolvedBody?: string;
  /** As in `RequestMeta`. */
  credentialNames?: string[];
  requestState: RequestState;
}

export type HttpKindResult = HttpReply & { kind: 'http' };
export type SendSecureResult = HttpKindResult | Handoff;

import { message, pushed, request } from '../channel';
import type {
  GrpcCallType,
  RawRequestPayload,
  RawRequestReply,
  RequestScope,
  RequestVariables,
  SecureRequestPayload,
  SecureRequestReply,
} from '../records/request';
import type {
  GrpcCallReply,
  GrpcConnectReply,
  GrpcMethod,
  SocketClosed,
  SocketConnectReply,
  SocketFailure,
  SocketMessage,
  SocketOpened,
} from '../records/session';

export const requestChannels = {
  'send-request': request<(payload: RawRequestPayload) => RawRequestReply>(),
  'send-secure-request': request<(payload: SecureRequestPayload) => SecureRequestReply>(),
  /** Closes the connection of the request that was sent with this run's id. */
  'request:cancel': message<[runId: string]>(),
  /** Without a scope, for what the window has chosen now. */
  'request:readVariables': request<(documentPath?: string, scope?: RequestScope) => RequestVariables>(),
  'request:saveVariables': request<(values: Record<string, unknown>, scope: RequestScope) => void>(),
  /** Asks where, proposing the name; null when that was cancelled. */
  'request:saveBody': request<(name: string, bytes: Uint8Array) => string | null>(),
};

export const webSocketChannels = {
  /** No reply when the session is open already. */
  'ws-connect': request<(wsId: string) => SocketConnectReply | undefined>(),
  'ws-clear-closed': request<(wsId: string) => { ok: boolean; message: string }>(),
  /** False when the message didn't go out, as while the session is paused or closed. */
  'ws-send': request<(message: { wsId: string; data: string | Uint8Array }) => boolean>(),
  'ws-pause': message<[session: { wsId: string; reason?: string }]>(),
  'ws-resume': message<[session: { wsId: string }]>(),
  'ws-close': message<[session: { wsId: string; reason?: string }]>(),
};

export const grpcChannels = {
  'grpc:connect': request<(grpcId: string) => GrpcConnectReply | undefined>(),
  'grpc:send': request<(grpcId: string, payload: unknown) => GrpcCallReply>(),
  'grpc:end': request<(grpcId: string) => GrpcCallReply>(),
  'grpc:cancel': request<(grpcId: string) => GrpcCallReply>(),
  'grpc:close': request<(grpcId: string) => GrpcCallReply>(),
  /** The path is found as a request's is. Fails with what is wrong with the file. */
  'grpc:listMethods': request<(protoFilePath: string) => GrpcMethod[]>(),
};

export const subscriptionChannels = {
  'connect-graphql-subscription': request<(subscriptionId: string) => { connected?: true; error?: string }>(),
  'close-graphql-subscription':
    request<
      (subscription: { subscriptionId: string; reason?: string }) => { closed?: true; error?: string }
    >(),
};

/** Every window hears of every session and picks its own by their ids. */
export const sessionEvents = {
  'ws-open': pushed<[opened: SocketOpened]>(),
  'ws-message': pushed<[received: SocketMessage]>(),
  'ws-message-sent': pushed<[sent: SocketMessage]>(),
  'ws-error': pushed<[failure: SocketFailure]>(),
  'ws-close': pushed<[closed: SocketClosed]>(),
  'ws-pause': pushed<[paused: SocketClosed]>(),
  'ws-already-open':
    pushed<[session: { wsId: string; currentStatus: 'open'; storedMessagesCount: number }]>(),
  'grpc-stream-open':
    pushed<
      [opened: { grpcId: string; target: string; service: string; method: string; callType: GrpcCallType }]
    >(),
  'grpc-stream-data': pushed<[received: { grpcId: string; data: unknown; type: 'request' | 'response' }]>(),
  /** The message as it went out, before any answer to it. */
  'grpc-stream-sent': pushed<[sent: { grpcId: string; data: unknown }]>(),
  'grpc-stream-response': pushed<[received: { grpcId: string; data: unknown; duration?: number }]>(),
  'grpc-stream-error':
    pushed<[failure: { grpcId: string; error: string; code?: number | string; details?: string }]>(),
  'grpc-stream-end': pushed<[ended: { grpcId: string; reason: string }]>(),
  'grpc-stream-closed': pushed<[closed: { grpcId: string; reason: string }]>(),
  'grpc-stream-cancelled': pushed<[cancelled: { grpcId: string }]>(),
  'graphql-subscription-clear': pushed<[cleared: { subscriptionId: string; ts: number }]>(),
  'graphql-subscription-open':
    pushed<[opened: { subscriptionId: string; url: string; protocol: 'graphql-ws' }]>(),
  /** `json` is there when the data holds numbers that `data` has rounded. */
  'graphql-subscription-data': pushed<[received: { subscriptionId: string; data: unknown; json?: string }]>(),
  'graphql-subscription-error':
    pushed<[failure: { subscriptionId: string; message: string; error?: unknown }]>(),
  'graphql-subscription-close':
    pushed<[closed: { subscriptionId: string; code?: number; reason?: string }]>(),
  'graphql-subscription-complete': pushed<[completed: { subscriptionId: string }]>(),
};

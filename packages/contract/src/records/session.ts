import type { GrpcCallType, ProxyInfo } from './request';

/** Events of a session that are told again to a page that has come back to it. */
interface Replayed {
  isReplayed?: boolean;
  /** When it first happened. */
  originalTimestamp?: number;
}

/** A WebSocket session is known by `wsId`; a stream that was opened without a proto file by `grpcId`. */
interface SocketSession extends Replayed {
  wsId?: string;
  grpcId?: string;
}

export interface SocketOpened extends SocketSession {
  url: string | null;
  protocols?: string | string[];
  proxy?: ProxyInfo;
}

export interface SocketMessage extends SocketSession {
  data: string | Uint8Array;
}

export interface SocketFailure extends SocketSession {
  message: string;
  code?: string | number;
  cause?: unknown;
  name?: string;
  details?: string;
}

export interface SocketClosed extends SocketSession {
  code?: number;
  reason?: string;
  wasClean?: boolean;
  isPause?: boolean;
}

/** One method of a proto file. */
export interface GrpcMethod {
  /** Empty for a file without one. */
  package: string;
  service: string;
  method: string;
  callType: GrpcCallType;
  /** JSON of a request message with its fields. */
  example: string;
}

export interface GrpcConnectReply {
  ok: boolean;
  grpcId?: string;
  callType?: GrpcCallType;
  error?: string;
}

export interface GrpcCallReply {
  ok: boolean;
  data?: unknown;
  duration?: number;
  message?: string;
  error?: string;
}

/** Not ok when the session was paused or closed: what is left of it is then told again. */
export interface SocketConnectReply {
  ok: boolean;
  wsId: string;
  message?: string;
  error?: string;
  wasPaused?: true;
  wasClosed?: true;
  storedMessageCount?: number;
}

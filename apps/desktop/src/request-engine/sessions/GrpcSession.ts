import type { Client, Metadata, ServiceError } from '@grpc/grpc-js';
import type {
  GrpcCallReply,
  GrpcConnectReply,
  GrpcMethod,
  HeaderEntry,
  UserSettings,
} from '@pelmor/contract';
import { waitUntilGrpcReady } from '@pelmor/engine/node';
import { messageOf } from '../../log/appLogger';
import { asBytes, createGrpcClient, grpcMetadata, grpcTarget } from './grpcClient';
import { keepPace } from './keepPace';
import type { GrpcMethodCodec } from './protoFiles';
import { readGrpcMessage } from './readGrpcMessage';
import { broadcastToWindows, SessionHistory } from './SessionHistory';
import { IDLE_REASON, type Session } from './SessionTable';

const READY_WITHIN_MS = 10_000;
export const NOT_CONNECTED = 'gRPC connection not found or not connected';
export const NOT_FOUND: GrpcCallReply = { ok: false, error: 'gRPC connection not found' };

export interface GrpcSessionConfig extends Omit<GrpcMethod, 'example'> {
  url: URL;
  protoFilePath: string;
  metadata: HeaderEntry[];
  settings: UserSettings;
}

interface Connection {
  client: Client;
  codec: GrpcMethodCodec;
  metadata: Metadata;
}

interface Call {
  cancel(): void;
  /** Only where the client streams. */
  write?(bytes: Buffer): unknown;
  end?(): unknown;
  writableEnded?: boolean;
}

/** One method of one server. A stream's session is over when its call ends; its history stays. */
export class GrpcSession implements Session {
  readonly history = new SessionHistory();
  isOver = false;
  private readonly createdAt = Date.now();
  /** Replaced by `close`, which thereby silences whatever was under way. */
  private attempt = { isCurrent: true };
  private client?: Client;
  private connection?: Connection;
  private call?: Call;
  private hasStarted = false;

  constructor(
    private readonly grpcId: string,
    private readonly config: GrpcSessionConfig,
    private readonly forget: () => void,
  ) {}

  get lastActivity(): number | undefined {
    return this.isOver ? undefined : (this.history.lastActivity ?? this.createdAt);
  }

  async connect(): Promise<GrpcConnectReply | undefined> {
    const { grpcId, history, attempt } = this;
    const { callType, service, method, url } = this.config;
    if (this.hasStarted) {
      history.replay();
      return { ok: true, grpcId };
    }
    if (callType === 'unary') return undefined;
    this.hasStarted = true;
    try {
      this.connection = await this.open();
      // A server stream's call needs its message, so `send` starts it.
      if (callType !== 'server_streaming') this.startCall(this.connection);
      history.push('grpc-stream-open', { grpcId, target: grpcTarget(url), service, method, callType });
      return { ok: true, grpcId, callType };
    } catch (failure) {
      this.hasStarted = false;
      return { ...this.fail(failure, attempt), grpcId };
    }
  }

  private async open(): Promise<Connection> {
    const { url, settings, protoFilePath } = this.config;
    const { attempt } = this;
    if (url.port === '0')
      throw new Error('URL is incorrect. Port must be a valid number between 1 and 65535');
    const { loadGrpcMethodCodec } = await import('./protoFiles');
    const codec = loadGrpcMethodCodec(protoFilePath, this.config);
    const metadata = await grpcMetadata(this.config.metadata);
    const isSecure = url.protocol === 'grpcs:' || /:443$|ssl/.test(grpcTarget(url));
    const client = await createGrpcClient(url, isSecure, settings);
    if (attempt.isCurrent) {
      this.client = client;
      await waitUntilGrpcReady(client, READY_WITHIN_MS);
    }
    if (attempt.isCurrent) return { client, codec, metadata };
    client.close();
    throw new Error('Call cancelled by client');
  }

  async send(payload: unknown): Promise<GrpcCallReply> {
    const { callType } = this.config;
    try {
      if (callType === 'unary') return await this.callUnary(readGrpcMessage(payload));
      const { connection, call } = this;
      if (!connection) throw new Error(NOT_CONNECTED);
      if (call?.writableEnded) throw new Error('The stream was ended, and takes no more messages.');
      if (call && !call.write) throw new Error('A server stream takes only one message.');
      const bytes = this.encode(readGrpcMessage(payload), connection);
      if (callType === 'server_streaming') {
        this.startCall(connection, bytes);
        return { ok: true, message: 'Server streaming started' };
      }
      (call ?? this.startCall(connection)).write?.(bytes);
      if (call) return { ok: true, message: 'Message sent to stream' };
      return {
        ok: true,
        message: `${callType === 'client_streaming' ? 'Client' : 'Bidirectional'} streaming started`,
      };
    } catch (failure) {
      // The call goes on: only this message is refused.
      return this.report(failure);
    }
  }

  /** Before it is written: the library would end the whole call over one message that doesn't fit. */
  private encode(message: object, { codec }: Connection): Buffer {
    const bytes = codec.serialize(message);
    this.history.record('grpc-stream-data', { grpcId: this.grpcId, data: message, type: 'request' });
    broadcastToWindows('grpc-stream-sent', { grpcId: this.grpcId, data: message });
    return bytes;
  }

  private async callUnary(message: object): Promise<GrpcCallReply> {
    this.close();
    const { grpcId, attempt } = this;
    this.hasStarted = true;
    try {
      const connection = await this.open();
      const { client, codec, metadata } = connection;
      const bytes = this.encode(message, connection);
      const start = performance.now();
      const data = await new Promise((resolve, reject) => {
        this.call = client.makeUnaryRequest(
          codec.path,
          asBytes,
          codec.deserialize,
          bytes,
          metadata,
          (failure, answer) => (failure ? reject(failure) : resolve(answer)),
        );
      });
      const duration = Math.round(performance.now() - start);
      this.history.push('grpc-stream-response', { grpcId, data, duration });
      this.complete('Unary call Completed');
      return { ok: true, data, duration };
    } catch (failure) {
      return this.fail(failure, attempt);
    }
  }

  private startCall({ client, codec, metadata }: Connection, request?: Buffer): Call {
    const { grpcId, history } = this;
    const { path, deserialize } = codec;
    const ended = (call: Call, failure?: ServiceError | null, answer?: object) => {
      if (this.call !== call) return;
      this.isOver = true;
      if (answer) history.push('grpc-stream-response', { grpcId, data: answer });
      if (failure) this.fail(failure, this.attempt);
      else this.complete('Stream completed');
    };
    if (this.config.callType === 'client_streaming') {
      const call: Call = client.makeClientStreamRequest(
        path,
        asBytes,
        deserialize,
        metadata,
        (failure, answer) => ended(call, failure, answer),
      );
      this.call = call;
      return call;
    }
    const call = request
      ? client.makeServerStreamRequest(path, asBytes, deserialize, request, metadata)
      : client.makeBidiStreamRequest(path, asBytes, deserialize, metadata);
    this.call = call;
    let failure: ServiceError | undefined;
    call.on('data', (data: object) => {
      if (this.call !== call) return;
      history.push('grpc-stream-data', { grpcId, data, type: 'response' });
      keepPace(call);
    });
    // "end" follows a failure too, after the messages that came before it.
    call.on('error', (error: ServiceError) => {
      failure = error;
    });
    call.on('end', () => ended(call, failure));
    return call;
  }

  private complete(reason: string): void {
    const { grpcId, history } = this;
    this.close();
    history.push('grpc-stream-end', { grpcId, reason });
    history.push('grpc-stream-closed', { grpcId, reason: 'Stream Closed' });
  }

  /** What fails because it was cancelled or closed has ended as its user wanted. */
  private fail(failure: unknown, attempt: { isCurrent: boolean }): GrpcCallReply {
    if (!attempt.isCurrent) return { ok: false, error: 'Call cancelled by client' };
    this.close();
    return this.report(failure);
  }

  private report(failure: unknown): GrpcCallReply {
    const error = messageOf(failure).replace(/\.? Resolution note: $/, '') || 'gRPC connection error';
    const { code, details } = failure as Partial<ServiceError>;
    this.history.push('grpc-stream-error', { grpcId: this.grpcId, error, code, details });
    return { ok: false, error };
  }

  end(): GrpcCallReply {
    if (this.config.callType === 'unary')
      return { ok: false, error: 'Only client/bidirectional streaming calls can be ended' };
    if (!this.call) return NOT_FOUND;
    this.call.end?.();
    return { ok: true, message: 'Stream ended' };
  }

  cancel(): GrpcCallReply {
    const { call } = this;
    if (!call) return NOT_FOUND;
    this.call = undefined;
    if (this.config.callType === 'unary') this.replaceAttempt();
    call.cancel();
    this.history.push('grpc-stream-cancelled', { grpcId: this.grpcId });
    return { ok: true };
  }

  close(): void {
    const { call, client } = this;
    this.call = this.client = this.connection = undefined;
    this.replaceAttempt();
    call?.cancel();
    client?.close();
  }

  private replaceAttempt(): void {
    this.attempt.isCurrent = false;
    this.attempt = { isCurrent: true };
  }

  closeIdle(): void {
    if (this.client) this.history.push('grpc-stream-end', { grpcId: this.grpcId, reason: IDLE_REASON });
    this.close();
    this.isOver = true;
    this.history.dropLater(this.forget);
  }

  dispose(): void {
    this.close();
    this.history.clear();
  }
}

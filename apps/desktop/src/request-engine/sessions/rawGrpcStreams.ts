/*
 * Opens bidirectional gRPC streams for addresses that name the method in their path, and reports
 * on them with the same kind of events as a WebSocket. Opening waits for the connection, starts
 * the call, and stores it under a new id by which later sends and closes find it. The shared map
 * decides what is alive: once an id is dropped, its timers are cleared, its client is closed, and
 * late events of its call are kept quiet.
 */
import type { Client, ClientDuplexStream } from '@grpc/grpc-js';
import type { RawGrpcStreamReply, RawRequestReply, UserSettings } from '@pelmor/contract';
import { waitUntilGrpcReady } from '@pelmor/engine/node';
import { messageOf } from '../../log/appLogger';
import { windowEventBroadcaster } from '../../log/windowEventBroadcaster';
import { createGrpcClient, grpcMetadata, grpcTarget } from './grpcClient';
import { keepPace } from './keepPace';
import { newSessionId, SESSION_IDLE_MS } from './SessionTable';

const READY_WITHIN = 5000;
const ANNOUNCED_AFTER = 2000;

interface RawStream {
  client: Client;
  /**
   * Absent while the connection is still being made.
   */
  call?: ClientDuplexStream<Uint8Array, Uint8Array>;
  timers: NodeJS.Timeout[];
}

const streams = new Map<string, RawStream>();

/** The bytes as field 1 of a message, which is how the other side takes them without a schema. */
export function frameGrpcMessage(bytes: Uint8Array): Uint8Array {
  // The length goes out seven bits at a time, lowest first, with the top bit set on each byte but
  // the last. For 200 bytes: 200 % 128 = 72, plus the top bit gives 0xc8, then 1, so the frame
  // starts 0a c8 01.
  const length: number[] = [];
  let rest = bytes.length;
  for (; rest > 0x7f; rest = Math.floor(rest / 0x80)) length.push((rest % 0x80) | 0x80);
  return Buffer.concat([Buffer.from([0x0a, ...length, rest]), bytes]);
}

/**
 * Can be called repeatedly for one id, since a second call finds nothing. The entry goes first, so
 * that whatever closing the client sets off sees the stream as gone.
 */
function drop(id: string): void {
  const stream = streams.get(id);
  if (!stream) return;
  streams.delete(id);
  for (const timer of stream.timers) clearTimeout(timer);
  stream.client.close();
}

/** Ends a stream that the page is done with; false when there is none of that id. */
export function closeRawGrpcStream(id: string): boolean {
  const stream = streams.get(id);
  stream?.call?.cancel();
  drop(id);
  return stream !== undefined;
}

/**
 * False while the stream is still connecting or after it was dropped; nothing is queued for later.
 * True means that the bytes were handed to the call, not that they arrived.
 */
export function sendToRawGrpcStream(id: string, data: string | Uint8Array): boolean {
  const call = streams.get(id)?.call;
  call?.write(typeof data === 'string' ? Buffer.from(data) : data);
  return call !== undefined;
}

/** Opens a stream to the method that an address names, without its proto file. Its events go to every window. */
export async function openRawGrpcStream(
  address: string,
  headers: Record<string, unknown>,
  settings: UserSettings,
): Promise<RawRequestReply> {
  const url = new URL(address);
  // Just "grpc:" goes without TLS; any other scheme asks for a secure client.
  const insecure = url.protocol === 'grpc:';
  const method = decodeURIComponent(url.pathname || '/');
  if (method === '/') return { status: 0, statusText: 'grpc-method-required' };

  const target = grpcTarget(url);
  // Null and undefined headers are left out, since String would send them as the words "null" and
  // "undefined". Empty texts and 0 stay.
  const sent = Object.entries(headers).filter(([, value]) => value !== null && value !== undefined);
  const requestMeta: RawGrpcStreamReply['requestMeta'] = {
    target,
    method,
    insecure,
    headers: sent.map(([key, value]) => ({ key, value: String(value) })),
  };
  const metadata = await grpcMetadata(requestMeta.headers);
  const client = await createGrpcClient(url, !insecure, settings);
  const grpcId = newSessionId();
  const stream: RawStream = { client, timers: [] };
  // Stored before the wait, so that a close or a failure during connecting can find the client and
  // release it.
  streams.set(grpcId, stream);

  try {
    await waitUntilGrpcReady(client, READY_WITHIN);
  } catch (failure) {
    // The event goes out before the reply, with the same text, and the drop closes the client that
    // never got ready.
    const error = messageOf(failure) || 'gRPC connection error';
    windowEventBroadcaster.emitEvent('ws-error', { grpcId, message: error });
    drop(grpcId);
    return { ok: false, grpcId, requestMeta, error };
  }

  const call = client.makeBidiStreamRequest<Uint8Array, Uint8Array>(
    method,
    (bytes) => Buffer.from(frameGrpcMessage(bytes)),
    (bytes) => bytes,
    metadata,
  );
  // From here on the stream accepts messages, even though it is announced later.
  stream.call = call;
  follow(call, grpcId);
  const opened = `${target}${method}`;
  // Both timers belong to the stream: if it ends within the first two seconds, the drop clears
  // them and no opening is announced after the end.
  stream.timers.push(
    setTimeout(() => {
      windowEventBroadcaster.emitEvent('ws-open', { grpcId, url: opened, protocols: ['grpc'] });
    }, ANNOUNCED_AFTER),
    setTimeout(() => closeRawGrpcStream(grpcId), SESSION_IDLE_MS),
  );
  return { ok: true, grpcId, protocol: 'grpc', requestMeta: { ...requestMeta, url: opened } };
}

function follow(call: ClientDuplexStream<Uint8Array, Uint8Array>, grpcId: string): void {
  call.on('data', (data: Uint8Array) => {
    // Copied into a plain Uint8Array, apart from the buffer that the library delivered.
    windowEventBroadcaster.emitEvent('ws-message', { grpcId, data: new Uint8Array(data) });
    keepPace(call);
  });
  call.on('error', ({ message, code, details }: Error & { code?: number; details?: string }) => {
    // A cancelled stream has ended as its user wanted.
    if (streams.has(grpcId)) {
      windowEventBroadcaster.emitEvent('ws-error', {
        grpcId,
        message: message || 'gRPC error',
        code,
        details,
      });
    }
    drop(grpcId);
  });
  // Error and end both drop the id, so whichever comes first reports the ending and the other
  // stays silent.
  call.on('end', () => {
    if (!streams.has(grpcId)) return;
    windowEventBroadcaster.emitEvent('ws-close', { grpcId, code: 0, reason: 'end', wasClean: true });
    drop(grpcId);
  });
}

import { type RequestMeta, withoutJsonComments } from '@pelmor/sdk';
import type { PluginContext, Stream, StreamControls } from '@pelmor/sdk/ui';
import { ArrowRightToLine, Ban } from 'lucide-react';
import { clientStreams } from '../shared/readGrpcRequest';

export function connectGrpc(
  grpcId: string,
  { callType, body }: RequestMeta,
  stream: Stream,
  transport: PluginContext['transport'],
): StreamControls {
  let canEnd = clientStreams(callType);
  const fail = (error: string) => {
    stream.add('error', error);
    // The library writes a status as "5 NOT_FOUND: details".
    stream.setState('Failed', { detail: error, status: /^\d+ [A-Z_]+(?=:)/.exec(error)?.[0] });
  };

  stream.on('grpc-stream-open', () => {
    stream.add('event', 'Connection opened');
    stream.setState('Open');
  });
  stream.on('grpc-stream-sent', ({ data }) => {
    stream.add('sent', JSON.stringify(data));
    // A unary call has no event for its connection.
    stream.setState('Open');
  });
  stream.on('grpc-stream-data', ({ data }) => stream.add('received', JSON.stringify(data)));
  stream.on('grpc-stream-response', ({ data }) =>
    stream.add('received', JSON.stringify(data), { isSelected: true }),
  );
  // An error without a status is a refused message or connection, which its reply tells too.
  stream.on('grpc-stream-error', ({ error, code }) => typeof code === 'number' && fail(error));
  stream.on('grpc-stream-end', ({ reason }) => {
    stream.add('event', reason);
    stream.setState('Closed', {
      detail: reason,
      ...(/completed$/i.test(reason) && { status: '0 OK', isSuccess: true }),
    });
  });

  async function send(text: string): Promise<void> {
    const { error } = await transport.sendGrpcMessage(grpcId, text);
    if (error) throw new Error(error);
  }
  async function start(): Promise<void> {
    const error = (await transport.connectGrpc(grpcId))?.error;
    if (error) throw new Error(error);
    if (clientStreams(callType) || stream.state === 'Closed') return;
    await send(body ?? '');
  }
  start().catch(({ message }) => {
    fail(message);
    void transport.closeGrpc(grpcId);
  });

  // Closing cancels the call, and also a connection that is still being made.
  const close = () => transport.closeGrpc(grpcId);
  const cancel = () => {
    stream.add('event', 'Call cancelled by client');
    stream.setState('Closed', { detail: 'Cancelled', status: '1 CANCELLED' });
    return close();
  };
  const end = () => {
    canEnd = false;
    stream.add('event', 'Sending ended');
    return transport.endGrpc(grpcId);
  };
  return {
    close,
    actions: () => [
      ...(canEnd && stream.state === 'Open'
        ? [{ label: 'End stream', icon: ArrowRightToLine, run: end }]
        : []),
      { label: 'Cancel', icon: Ban, run: cancel },
    ],
    send: clientStreams(callType) ? (text) => send(withoutJsonComments(text)) : undefined,
  };
}

import {
  findNode,
  type GrpcCallType,
  type PelmBlock,
  readSocketRequest,
  textAttribute,
  withoutJsonComments,
} from '@pelmor/sdk';

export const clientStreams = (callType: unknown): boolean =>
  callType === 'client_streaming' || callType === 'bidirectional_streaming';

/** The gRPC request of a section, or nothing when the section has none. */
export function readGrpcRequest(section: PelmBlock) {
  const request = readSocketRequest(section);
  if (!request?.protocolType.startsWith('grpc')) return undefined;
  const call = findNode(section, 'grpc-call');
  const text = (name: string) => textAttribute(call, name);
  const callType = (text('callType') || 'unary') as GrpcCallType;
  return {
    ...request,
    grpc: {
      protoFilePath: text('protoFilePath'),
      package: text('package'),
      service: text('service'),
      method: text('method'),
      callType,
    },
    // A client stream's message is only a draft, whose variables may get their values later.
    body: clientStreams(callType) ? '' : withoutJsonComments(text('body')),
    contentType: 'application/json',
    errorMessage: request.url
      ? undefined
      : 'The gRPC request has no address. Write one behind GRPC or GRPCS.',
  };
}

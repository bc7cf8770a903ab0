/*
 * Reads the protocol and address of a section's socket block, without filling in variables.
 */
import type { PelmBlock } from '@pelmor/contract';
import { findNode, textAttribute, textOf } from './nodes';

const protocols = ['ws', 'wss', 'grpc', 'grpcs'] as const;

export interface SocketRequest {
  protocolType: (typeof protocols)[number];
  method: string;
  url: string;
}

/** A section's `socket-request`. A scheme in its address holds over its method. */
export function readSocketRequest(section: PelmBlock): SocketRequest | undefined {
  const block = findNode(section, 'socket-request');
  if (!block) return undefined;
  const url = textOf(findNode(block, 'surl'));
  const named = [
    /^(\w+):\/\//.exec(url)?.[1],
    textOf(findNode(block, 'smethod')),
    textAttribute(block, 'method'),
  ];
  const [protocolType = 'wss'] = named.flatMap((name) =>
    protocols.filter((known) => known === name?.toLowerCase()),
  );
  return { protocolType, method: protocolType.toUpperCase(), url };
}

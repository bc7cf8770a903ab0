import { findNode, type PelmBlock, textOf } from '@pelmor/sdk';
import type { Node } from '@tiptap/pm/model';
import { bodyTypes, findSentBody, requestContainers } from '../../shared/readRestRequest';

/** Why a body won't be sent. Forms and files go out under every method. */
export function bodyNotice(block: Node, section: readonly Node[]): string | undefined {
  const bodies = section.filter(({ type }) => bodyTypes.includes(type.name));
  if (bodies.length > 1) {
    const content: PelmBlock[] = bodies.map((body) => body.toJSON());
    const sent = findSentBody({ type: 'doc', content })?.block;
    // The rows of two tables of one kind are sent together.
    const joinsSent = sent?.type === block.type.name && !block.isLeaf;
    if (sent && sent !== content[bodies.indexOf(block)] && !joinsSent)
      return "This body isn't sent: the section has another one.";
  }
  const request = section.find(({ type }) => requestContainers.includes(type.name));
  if (!request || !('body' in block.attrs)) return undefined;
  const method = textOf(findNode(request.toJSON(), 'method')).toUpperCase() || 'GET';
  return method === 'GET' ? "This body isn't sent with GET. Choose another method." : undefined;
}

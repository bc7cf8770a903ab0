import { severalRequests } from '@pelmor/sdk';
import type { BlockDefinition, BlockKit, PluginContext } from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import { requestContainers } from '../../shared/readRestRequest';
import { bodyBlocks } from './bodyBlocks';

const methods = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE', 'HEAD', 'OPTIONS'];

const isRequest = ({ type }: Node) => requestContainers.includes(type.name);

const requestBlock = (kit: BlockKit, name: string): BlockDefinition => ({
  node: kit.lineNode(name, 'title? method url'),
  label: 'Request',
  icon: 'Send',
  help: {
    text: ['The method and the address of an HTTP request. The other blocks of its section add to it.'],
    example: 'GET {{baseUrl}}/orders/{id}',
  },
  outline: { transparent: true },
  notice: (block, section) => (section.find(isRequest) === block ? undefined : severalRequests),
});

export function registerBlocks(context: PluginContext): void {
  const kit = context.blocks;
  const slash: BlockDefinition['slash'] = {
    word: 'request',
    aliases: ['http', 'rest', 'endpoint'],
    create: () => ({
      type: 'request',
      content: [{ type: 'method', content: [{ type: 'text', text: 'GET' }] }],
    }),
  };
  kit.register(
    'HTTP',
    [{ ...requestBlock(kit, 'request'), slash }, requestBlock(kit, 'api'), ...bodyBlocks(kit)],
    [
      kit.fieldNode('title', { role: 'title' }),
      kit.fieldNode('method', { role: 'method', choices: methods }),
      kit.fieldNode('url', { role: 'address' }),
    ],
  );
  context.registerBlockOutlineMeta({
    method: { asSectionField: (_, text) => ({ field: 'methodText', value: text.toUpperCase() || 'GET' }) },
    url: { asSectionField: (_, value) => ({ field: 'urlText', value }) },
  });
}

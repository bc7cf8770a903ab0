import { childrenOf, findNode, findNodes, readSocketRequest, textOf } from '@pelmor/engine';
import type { PelmBlock } from '@pelmor/sdk';
import { findRequestContainerBlock } from '../plugins/blockSchemas';

export interface RequestPreview {
  url: string;
  method: string;
  headers: Record<string, string>;
  body?: string;
}

/** What a section asks for, read from its blocks alone. */
export function getRequestPreview(blocks: PelmBlock[]): RequestPreview {
  const found = findRequestContainerBlock(blocks);
  const { methodType, urlType, defaultMethod } = found?.container ?? {};
  const body = blocks.find((block) => block.type === 'json_body')?.attrs?.body;
  return {
    url: childText(found?.block, urlType) ?? '',
    method:
      readSocketRequest({ type: 'doc', content: found ? [found.block] : [] })?.method ??
      defaultMethod ??
      childText(found?.block, methodType) ??
      'GET',
    headers: Object.fromEntries(readHeaderRows(blocks)),
    ...(body !== undefined && body !== null && body !== '' && { body: String(body) }),
  };
}

export function requestUidOfSection(blocks: PelmBlock[]): string | undefined {
  const uid = findRequestContainerBlock(blocks)?.block.attrs?.uid;
  return typeof uid === 'string' ? uid : undefined;
}

function childText(block: PelmBlock | undefined, type: string | undefined): string | undefined {
  const child = type === undefined ? undefined : findNode(block, type);
  return child && textOf(child);
}

function readHeaderRows(blocks: PelmBlock[]): [string, string][] {
  const table = blocks.find((block) => block.type === 'headers-table');
  return findNodes(table, 'table')
    .flatMap(childrenOf)
    .filter((row) => row.attrs?.disabled !== true)
    .map((row): [string, string] => [textOf(childrenOf(row)[0]), textOf(childrenOf(row)[1])])
    .filter(([name]) => name !== '');
}

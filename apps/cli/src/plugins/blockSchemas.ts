import { type RegistryEntry, requestTypesOf } from '@pelmor/contract';
import { coreNodeTypes } from '@pelmor/document';
import { isRecord } from '@pelmor/engine';
import type { BlockSchema, PelmBlock, RequestContainer } from '@pelmor/sdk';

const schemaDefaults = new Map<string, Record<string, unknown>>();
const requestContainers = new Map<string, RequestContainer>();
const blockOwners = new Map<string, string>();
const describedPlugins = new Set<string>();
let requestTypes = new Set<string>();

export function clearBlockRegistrations(): void {
  schemaDefaults.clear();
  requestContainers.clear();
  blockOwners.clear();
  describedPlugins.clear();
  requestTypes.clear();
}

export function registerBlockOwners(entries: RegistryEntry[]): void {
  requestTypes = new Set(requestTypesOf(entries));
  for (const { id, capabilities } of entries) {
    if (capabilities) describedPlugins.add(id);
    const owned = capabilities?.blocks?.owns;
    for (const type of Array.isArray(owned) ? owned : [])
      if (!blockOwners.has(type)) blockOwners.set(type, id);
  }
}

/** The plugin that reads a type of block, where one says so. */
export const blockOwner = (type: string): string | undefined => blockOwners.get(type);

export const hasBlocks = (plugin: string): boolean => [...blockOwners.values()].includes(plugin);

/** A plugin that has saved a block is taken at its word, unless its manifest says which blocks it has. */
export const isUnknownType = (type: string, savedBy?: string): boolean =>
  (!savedBy || describedPlugins.has(savedBy)) &&
  ![blockOwners, schemaDefaults, requestContainers].some((types) => types.has(type)) &&
  !Object.hasOwn(coreNodeTypes, type);

export function registerBlockSchema({ name, attrs = {} }: BlockSchema): void {
  const defaults = Object.entries(attrs).map(([attribute, value]) => [attribute, value.default]);
  schemaDefaults.set(name, Object.fromEntries(defaults));
}

export function registerRequestContainer(container: RequestContainer): void {
  requestContainers.set(container.type, container);
}

export function applyBlockSchemaDefaults(blocks: PelmBlock[]): PelmBlock[] {
  if (schemaDefaults.size === 0) return blocks;
  return blocks.map((block) => {
    const copy = { ...block };
    const defaults = schemaDefaults.get(block.type);
    if (defaults) copy.attrs = { ...defaults, ...(isRecord(block.attrs) ? block.attrs : {}) };
    if (Array.isArray(block.content)) copy.content = applyBlockSchemaDefaults(block.content);
    return copy;
  });
}

/** Also when the plugin that reads its kind isn't loaded: then the request must fail, not vanish. */
export const isRequestBlock = ({ type }: PelmBlock): boolean =>
  requestTypes.has(type) || requestContainers.has(type);

export interface FoundRequestContainer {
  block: PelmBlock;
  container: RequestContainer;
}

/** The container type that was registered first wins, wherever its block stands. */
export function findRequestContainerBlock(blocks: PelmBlock[]): FoundRequestContainer | undefined {
  for (const container of requestContainers.values()) {
    const block = blocks.find((block) => block.type === container.type);
    if (block) return { block, container };
  }
  return undefined;
}

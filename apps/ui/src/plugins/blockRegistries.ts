/*
 * Keeps what the window knows about block types, with one registry for each kind of fact. Most are
 * keyed by node type, the suggestions by table type. Built-in types enter as defaults, and later
 * registrations of the same key cover them until they are taken back. Where a registered value is
 * a function, the getters here call it through `askPlugin`, so one that throws yields undefined
 * and leaves the caller running.
 */
import { productLinks } from '@pelmor/contract';
import type {
  BlockDefinition,
  BlockOutlineMeta,
  TableSuggestion,
  TableSuggestionContext,
  TableSuggestions,
} from '@pelmor/sdk/ui';
import type { Node } from '@tiptap/pm/model';
import type { ComponentType } from 'react';
import { askPlugin } from './askPlugin';
import { Registry } from './Registry';

const DEFAULT_LINKABLE_NODE_TYPES = ['runtime-variables', 'paragraph', 'heading', 'codeBlock', 'blockquote'];

const DEFAULT_NODE_DISPLAY_NAMES = {
  'runtime-variables': 'Runtime Variables',
  paragraph: 'Paragraph',
  heading: 'Heading',
  codeBlock: 'Code Block',
  blockquote: 'Quote',
};

/**
 * Without a documentation address it passes on that empty value, so callers get no link instead of
 * a path with nothing in front.
 */
const docsPage = (path: string) =>
  productLinks.documentation && `${productLinks.documentation}/core-features-section/${path}`;
const basicBlockDocs = docsPage('pelmor-blocks/pelmor-basic-blocks');

/**
 * Adding a built-in type here gives it an outline entry only; its display name and whether it can
 * be linked to come from the two constants above.
 */
const DEFAULT_BLOCK_OUTLINE_META: Record<string, BlockOutlineMeta> = {
  codeBlock: { label: 'Code Block', icon: 'Code', docsUrl: basicBlockDocs },
  heading: { label: 'Heading', icon: 'LetterH', docsUrl: basicBlockDocs },
  paragraph: { label: 'Paragraph', icon: 'Pilcrow', docsUrl: basicBlockDocs },
  blockquote: { label: 'Quote', icon: 'Quote', docsUrl: basicBlockDocs },
  'runtime-variables': {
    label: 'Runtime Variables',
    icon: 'Variable',
    docsUrl: docsPage('variables/runtime-variables'),
  },
};

/**
 * Used as a set: `getLinkableNodeTypes` reads the keys alone, so a type is linkable by being
 * registered, whatever its value.
 */
export const linkableNodeTypes = new Registry(
  Object.fromEntries(DEFAULT_LINKABLE_NODE_TYPES.map((type) => [type, true])),
);
export const nodeDisplayNames = new Registry<string>(DEFAULT_NODE_DISPLAY_NAMES);
export const blockOutlineMeta = new Registry(DEFAULT_BLOCK_OUTLINE_META);
/** The editor hands in the help of its own blocks with `setDefault`. */
export const blockHelpRegistry = new Registry<ComponentType>();
/**
 * `notice` is optional in a block's definition, and only blocks that have one belong here.
 */
export const blockNotices = new Registry<NonNullable<BlockDefinition['notice']>>();
/**
 * Each value is looked up by column index, and gives either a ready list or a function of the
 * context.
 */
export const tableSuggestions = new Registry<TableSuggestions>();

/** By the manifests, so also those of disabled plugins. Read `spec.singleton` of the node type. */
export const requestTypes = new Set<string>();

/** The node types whose blocks other documents may link to. */
export const getLinkableNodeTypes = () => linkableNodeTypes.keys();
/**
 * Undefined for an unregistered type, so the caller needs its own fallback.
 */
export const getNodeDisplayName = (type: string) => nodeDisplayNames.get(type);
export const getBlockOutlineMeta = (type: string) => blockOutlineMeta.get(type);
export const getBlockHelp = (type: string) => blockHelpRegistry.get(type);

/** What is wrong with a block among those of its section. */
export const getBlockNotice = (block: Node, section: readonly Node[]) =>
  askPlugin(`The notice of "${block.type.name}"`, () => blockNotices.get(block.type.name)?.(block, section));

/**
 * A registered link is either fixed or worked out from the block's attributes, as for a page that
 * depends on a setting. Undefined when the type is unknown, has no link, or its function throws.
 */
export function getBlockDocsUrl(
  type: string,
  attributes: Record<string, unknown> = {},
  block?: Node,
): string | undefined {
  const docsUrl = blockOutlineMeta.get(type)?.docsUrl;
  // A fixed link needs no plugin code, so it is returned without `askPlugin`.
  if (typeof docsUrl !== 'function') return docsUrl;
  return askPlugin(`The documentation link of "${type}"`, () => docsUrl(attributes, block));
}

/**
 * Always gives a list: an unknown table type, a column without suggestions and a function that
 * throws all end as an empty one. The default context has an empty row, so functions can read
 * `rowContext` without checking for it.
 */
export function getTableSuggestions(
  tableType: string,
  column: number,
  context: TableSuggestionContext = { rowContext: {} },
): TableSuggestion[] {
  const entry = tableSuggestions.get(tableType)?.[column];
  if (typeof entry !== 'function') return entry ?? [];
  return askPlugin(`The suggestions for "${tableType}"`, () => entry(context)) ?? [];
}

import type { DocumentSchema, MarkTypeSpec, NodeTypeSpec } from './DocumentSchema';

const uid = { default: null };

/**
 * The node types of the core, as data: the editor's extensions take their attributes from here. Types of plugins
 * come on top of them. Blocks are written with their attributes in this order; the editor framework puts `uid`, which
 * it adds to all types at once, before a type's own.
 */
export const coreNodeTypes = {
  doc: { content: 'block+' },
  paragraph: { group: 'block', content: 'inline*', attrs: { uid } },
  text: { group: 'inline' },
  heading: { group: 'block', content: 'inline*', attrs: { uid, level: { default: 1 } } },
  blockquote: { group: 'block', content: 'block+', attrs: { uid } },
  // `tight`: the items stand without blank lines between them.
  bulletList: { group: 'block list', content: 'listItem+', attrs: { tight: { default: false } } },
  orderedList: {
    group: 'block list',
    content: 'listItem+',
    attrs: { start: { default: 1 }, tight: { default: false } },
  },
  listItem: { content: 'paragraph block*' },
  horizontalRule: { group: 'block' },
  hardBreak: { group: 'inline', inline: true, selectable: false, attrs: { uid } },
  // Inline, so that a picture keeps its place in a sentence and can carry a link.
  image: {
    group: 'inline',
    inline: true,
    draggable: true,
    attrs: { src: { default: null }, alt: { default: null }, title: { default: null } },
  },
  table: { group: 'block', content: 'tableRow+' },
  tableRow: {
    content: '(tableCell | tableHeader)*',
    attrs: { disabled: { default: false }, omitIfUnresolved: { default: false } },
  },
  tableCell: {
    content: 'block+',
    attrs: {
      colspan: { default: 1 },
      rowspan: { default: 1 },
      colwidth: { default: null },
      align: { default: null },
    },
  },
  tableHeader: {
    content: 'block+',
    attrs: {
      colspan: { default: 1 },
      rowspan: { default: 1 },
      colwidth: { default: null },
      align: { default: null },
    },
  },
  // `meta` is what follows the language after a code fence.
  codeBlock: {
    group: 'block',
    atom: true,
    attrs: { uid, language: { default: 'plaintext' }, body: { default: '' }, meta: { default: null } },
  },
  fileLink: {
    group: 'inline',
    inline: true,
    atom: true,
    attrs: { uid, filePath: { default: null }, filename: { default: null }, isExternal: { default: false } },
  },
  linkedBlock: {
    group: 'block',
    atom: true,
    selectable: true,
    attrs: { uid, blockUid: { default: null }, originalFile: { default: null } },
  },
  linkedFile: {
    group: 'block',
    atom: true,
    draggable: true,
    selectable: true,
    attrs: { uid, originalFile: { default: null }, sectionUid: { default: null } },
  },
  'runtime-variables': {
    group: 'block',
    content: 'table',
    attrs: { uid, importedFrom: { default: '' } },
  },
  'request-separator': {
    group: 'block',
    atom: true,
    draggable: true,
    selectable: true,
    attrs: { uid, colorIndex: { default: 0 }, label: { default: 'New Request' } },
  },
  missingPluginBlock: {
    group: 'block',
    atom: true,
    attrs: {
      uid,
      pluginId: { default: null },
      pluginVersion: { default: null },
      blockType: { default: null },
      rawText: { default: null },
    },
  },
} as const satisfies Record<string, NodeTypeSpec>;

/** The marks of the core, in the order in which a text lists them. */
export const coreMarkTypes = {
  link: {
    attrs: {
      href: { default: null },
      target: { default: '_blank' },
      rel: { default: 'noopener noreferrer nofollow' },
      class: { default: null },
      title: { default: null },
    },
  },
  bold: {},
  italic: {},
  strike: {},
  // Linked and bold code is ordinary markdown.
  code: { excludes: '' },
  // A text that is written as it stands: what this editor has no node for, such as HTML. With `isBlock` it is the
  // inside of a `pelm` fence that can't be read, which can so be mended where it stands. With `isPassage` it is a piece
  // of the document's own text, blocks included: a merge conflict, which other programs must find as git left it.
  source: { excludes: '', attrs: { isBlock: { default: false }, isPassage: { default: false } } },
} as const satisfies Record<string, MarkTypeSpec>;

/** Attributes that are only written when they are set; most documents never have them. */
export const attributesWrittenWhenSet: Readonly<Record<string, readonly string[]>> = {
  codeBlock: ['meta'],
  link: ['title'],
  source: ['isBlock', 'isPassage'],
  tableCell: ['align'],
  tableHeader: ['align'],
};

/**
 * Attributes that mean nothing while they are empty. A changed block has them only where its saved text had them too:
 * in two people's versions, lines that neither has typed would be a conflict.
 */
export const emptyAttributes: ReadonlySet<string> = new Set(['importedFrom', 'disabled', 'omitIfUnresolved']);

const typesWithoutUid = new Set([
  'doc',
  'bulletList',
  'orderedList',
  'listItem',
  'horizontalRule',
  'text',
  'image',
  'table',
  'tableRow',
  'tableCell',
  'tableHeader',
]);

/** Whether blocks of a type, a plugin's too, have a `uid`. */
export function hasUid(type: string): boolean {
  return !typesWithoutUid.has(type);
}

/** The types that have their `uid` only at the top level of a document. */
export const typesWithTopLevelUid: ReadonlySet<string> = new Set([
  'paragraph',
  'heading',
  'codeBlock',
  'blockquote',
]);

/** A schema for places without an editor: the core's types and, if given, those of plugins. */
export function createDocumentSchema(
  pluginTypes: Readonly<Record<string, NodeTypeSpec>> = {},
): DocumentSchema {
  const types: Record<string, NodeTypeSpec> = { ...coreNodeTypes, ...pluginTypes };
  return {
    nodes: Object.fromEntries(Object.entries(types).map(([type, spec]) => [type, { spec }])),
    marks: coreMarkTypes,
  };
}

export const coreSchema = createDocumentSchema();

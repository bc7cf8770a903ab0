export interface AttributeSpec {
  default?: unknown;
}

export interface NodeTypeSpec {
  group?: string | undefined;
  content?: string | undefined;
  inline?: boolean | undefined;
  atom?: boolean | undefined;
  draggable?: boolean | undefined;
  selectable?: boolean | undefined;
  attrs?: { readonly [name: string]: AttributeSpec } | undefined;
}

export interface MarkTypeSpec {
  /** The marks that can't stand together with this one; an empty text allows all. */
  excludes?: string | undefined;
  attrs?: { readonly [name: string]: AttributeSpec } | undefined;
}

/**
 * What reading and writing need to know of an editor schema: which nodes and marks exist, their groups and their
 * attributes. The editor's own schema object fits as it is.
 */
export interface DocumentSchema {
  nodes: { readonly [type: string]: { spec: Pick<NodeTypeSpec, 'group' | 'attrs'> } };
  marks: { readonly [type: string]: unknown };
}

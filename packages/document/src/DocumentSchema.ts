/**
 * What reading and writing need to know of an editor schema: which nodes and marks exist, and the groups of
 * each node. The editor's own schema object fits as it is.
 */
export interface DocumentSchema {
  nodes: { readonly [type: string]: { spec: { group?: string | undefined } } };
  marks: { readonly [type: string]: unknown };
}

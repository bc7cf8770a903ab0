import { coreMarkTypes, coreNodeTypes, type NodeTypeSpec } from '@pelmor/document';
import type { Attribute, Attributes } from '@tiptap/core';

const specs = { ...coreNodeTypes, ...coreMarkTypes };

/**
 * The attributes of a core node or mark for `addAttributes`, as the document format has them: a save loses what the
 * editor lacks. `uid` comes from `uniqueId`. `html` says how single attributes are read from HTML and written to it.
 */
export function coreAttributes(
  type: keyof typeof specs,
  html: Record<string, Partial<Attribute>> = {},
): Attributes {
  const { attrs = {} } = specs[type] as NodeTypeSpec;
  return Object.fromEntries(
    Object.entries(attrs)
      .filter(([name]) => name !== 'uid')
      .map(([name, spec]) => [name, { default: spec.default, ...html[name] }]),
  );
}

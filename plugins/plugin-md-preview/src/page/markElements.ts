import type { Element, Root } from 'hast';

const comment = /^\s*<!--(?:(?!-->).)*-->\s*$/s;
const blocks = /^(p|h[1-6]|ul|ol|li|blockquote|pre|table|tr|hr)$/;

/** With a scheme or a host; all else names a file of the project, or a heading. */
export const isExternal = (address: string): boolean => /^([a-z][a-z\d+.-]*:|\/\/)/i.test(address);

/**
 * A step of the renderer. Blocks get their part's id and their line within it.
 * Links into the project become buttons; the others are the renderer's.
 */
export const markElements = (part: string) => (tree: Root) => {
  const shown = tree.children.filter((node) => node.type !== 'raw' || !comment.test(node.value));
  // Raw HTML, which is shown as text, needs a block around it.
  tree.children = shown.map((node) =>
    node.type === 'raw'
      ? {
          type: 'element',
          tagName: 'p',
          properties: { className: ['text-text-muted'] },
          children: [node],
          position: node.position,
        }
      : node,
  );
  const mark = (element: Element) => {
    const { tagName, properties, position } = element;
    if (blocks.test(tagName) && position)
      Object.assign(properties, { dataPart: part, dataPartLine: position.start.line });
    if (tagName === 'a' && !isExternal(String(properties.href)))
      Object.assign(element, {
        tagName: 'button',
        properties: { id: properties.id, value: properties.href },
      });
    for (const child of element.children) if (child.type === 'element') mark(child);
  };
  for (const child of tree.children) if (child.type === 'element') mark(child);
};

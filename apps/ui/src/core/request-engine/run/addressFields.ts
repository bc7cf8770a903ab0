import type { PelmBlock } from '@pelmor/contract';
import type { SectionView } from '@pelmor/sdk/ui';
import type { NodeType } from '@tiptap/pm/model';

const isAddress = (type?: NodeType) => type?.spec.field?.role === 'address';

export const isRequestBlock = ({ type }: PelmBlock, schema: SectionView['schema']): boolean =>
  schema.nodes[type]?.spec.singleton === 'request';

export const requestsOf = (section: SectionView) =>
  section.getJSON().content.filter((block) => isRequestBlock(block, section.schema));

/** A request that is linked or inherited isn't in the document, and leaves the cursor where it is. */
export function focusEmptyAddress(section: SectionView): void {
  const uids = section.getJSON().content.map(({ attrs }) => attrs?.uid);
  section.state.doc.forEach((block, pos) => {
    if (!uids.includes(block.attrs.uid)) return;
    block.forEach((field, offset) => {
      if (isAddress(field.type) && !field.textContent.trim()) section.commands.focus(pos + offset + 2);
    });
  });
}

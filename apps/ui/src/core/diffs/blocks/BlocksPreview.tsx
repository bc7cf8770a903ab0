import type { BlockNode } from '@pelmor/contract';
import { writeBlock } from '@pelmor/document';
import type { Schema } from '@tiptap/pm/model';
import { memo, type ReactNode, useMemo } from 'react';
import { shallow } from 'zustand/shallow';
import { PreviewEditor } from '../../editors/pelmor/PreviewEditor';
import { buildNode } from '../../editors/pelmor/schema/buildDocument';
import { usePelmorExtensionsAndSchema } from '../../editors/pelmor/usePelmorExtensionsAndSchema';
import { NearViewport } from '../../editors/pelmor/views/NearViewport';
import { createWordDiffExtension, type HighlightSide } from './createWordDiffExtension';
import { useBlockParser } from './useBlockParser';

const BLOCKS_PER_EDITOR = 12;
/**
 * A row's switch is no action here: it shows whether the row is sent. A file's name belongs to the text. Beside an
 * address, the button's box goes too.
 */
const WITHOUT_BUTTONS =
  '[&_.line-address>.pelmor-block-body]:hidden [&_button:not([role=checkbox],.node-fileLink_*)]:hidden';

interface BlocksPreviewProps {
  blocks: BlockNode[];
  /** The other version of the one block in `blocks`. */
  compareTo?: BlockNode;
  side?: HighlightSide;
}

const asText = (text: string): BlockNode => ({
  type: 'paragraph',
  content: [{ type: 'text', text, marks: [{ type: 'source', attrs: { isPassage: true } }] }],
});

/** A block that the editor rejects shows as its text. So does one without its plugin: a placeholder shows no change. */
function showable(block: BlockNode, schema: Schema): BlockNode {
  if (block.type === 'missingPluginBlock' && block.attrs?.rawText) return asText(String(block.attrs.rawText));
  try {
    if (!buildNode({ type: 'doc', content: [block] }, schema).firstChild?.attrs.__preserved)
      return structuredClone(block);
  } catch {
    // It must not take its neighbours along.
  }
  return asText(writeBlock(block, schema).trim());
}

const Blocks = memo(
  function Blocks({ blocks, compareTo, side }: BlocksPreviewProps): ReactNode {
    const { memoizedSchema: schema } = usePelmorExtensionsAndSchema();
    const content = useMemo(
      () => ({ type: 'doc', content: blocks.map((block) => showable(block, schema)) }),
      [blocks, schema],
    );
    const extensions = useMemo(
      () => compareTo && side && [createWordDiffExtension([showable(compareTo, schema)], side)],
      [compareTo, side, schema],
    );
    return <PreviewEditor content={content} extensions={extensions} className={WITHOUT_BUTTONS} />;
  },
  (one, other) =>
    shallow(one.blocks, other.blocks) && one.compareTo === other.compareTo && one.side === other.side,
);

const guessHeight = (blocks: BlockNode[]): number =>
  blocks.reduce((sum, { type }) => sum + (type === 'paragraph' || type === 'heading' ? 32 : 80), 0);

/** Read-only blocks. They are shared out among editors, of which only those near the viewport are made. */
export function BlocksPreview({ blocks, ...highlight }: BlocksPreviewProps): ReactNode {
  const starts = Array.from(
    { length: Math.ceil(blocks.length / BLOCKS_PER_EDITOR) },
    (_, index) => index * BLOCKS_PER_EDITOR,
  );
  return (
    <div className="@container flex flex-col gap-2 select-text">
      {starts.map((start) => {
        const part = blocks.slice(start, start + BLOCKS_PER_EDITOR);
        return (
          <NearViewport key={start} height={guessHeight(part)}>
            <Blocks blocks={part} {...highlight} />
          </NearViewport>
        );
      })}
    </div>
  );
}

/** One version of a document. */
export function PelmPreview({ content }: { content: string }): ReactNode {
  const parse = useBlockParser();
  const blocks = useMemo(() => parse(content), [parse, content]);
  return (
    <div className="h-full overflow-y-auto">
      <div className="mx-auto max-w-(--prose-max-width,860px) px-8 py-4">
        <BlocksPreview blocks={blocks} />
      </div>
    </div>
  );
}

import type { BlockNode } from '@pelmor/contract';
import { sanitizePreviewDoc } from '@pelmor/document';
import { type ReactNode, useMemo } from 'react';
import { PreviewEditor } from '../PreviewEditor';
import './links.css';

/** Blocks of another document, with the variables of `source`, where they would be sent from. */
export function BlockPreview({ blocks, source }: { blocks: BlockNode[]; source?: string | null }): ReactNode {
  const content = useMemo(() => {
    const doc = { type: 'doc', content: structuredClone(blocks) };
    sanitizePreviewDoc(doc);
    return doc;
  }, [blocks]);
  return <PreviewEditor content={content} source={source} />;
}

import type { BlockNode } from '@pelmor/contract';
import { linkedBlockKey } from '@pelmor/document';
import { ChevronDown, ChevronRight, CircleAlert, Link2, Unlink } from 'lucide-react';
import { createContext, type ReactNode, useContext, useMemo, useState } from 'react';
import { IconButton } from '../../../elements/Button';
import { Tip } from '../../../elements/Tip';
import { fileName } from '../../../helpers/paths';
import { Slot } from '../../../slots/Slot';
import { buildNode } from '../schema/buildDocument';
import { isLongForLink } from '../tab/parseForEditor';
import type { BlockViewProps } from '../views/blockView';
import { BlockPreview } from './BlockPreview';
import { useLinkedContent } from './linkedSource';
import { openFileLink } from './openFileLink';

declare module '../../../slots/Slot' {
  interface Slots {
    /** In the bar of a linked block or file, for its Run button. */
    linkedCardActions: Pick<BlockViewProps, 'editor' | 'node' | 'getPos'>;
  }
}

/** The links whose previews stand around this one: documents that link each other must not nest without end. */
const OuterLinks = createContext<string[]>([]);
const MOST_NESTED_LINKS = 10;

const labelOf = ({ node }: BlockViewProps): string =>
  fileName(String(node.attrs.originalFile ?? '')) || 'Unknown file';

function unlink({ editor, node, getPos }: BlockViewProps, blocks: BlockNode[]): void {
  const pos = getPos();
  if (pos === undefined || blocks.length === 0) return;
  const copies = blocks.map((block) => buildNode(block, editor.schema));
  editor.view.dispatch(editor.state.tr.replaceWith(pos, pos + node.nodeSize, copies));
  editor.commands.focus();
}

interface ImportedBarProps {
  link: BlockViewProps;
  blocks: BlockNode[];
  unlinkLabel: string;
  children?: ReactNode;
}

function ImportedBar({ link, blocks, unlinkLabel, children }: ImportedBarProps): ReactNode {
  const { editor, node, getPos } = link;
  const label = labelOf(link);
  return (
    <div className="flex h-8 items-center gap-1.5 bg-ui-panel-bg pr-1.5 pl-3 text-sm text-text-muted select-none">
      <Link2 size={14} className="shrink-0" />
      Imported:
      <button
        type="button"
        title={`Go to source: ${node.attrs.originalFile}`}
        className="truncate text-accent hover:underline"
        onClick={() => void openFileLink({ filePath: node.attrs.originalFile }, label)}
      >
        {label}
      </button>
      <div className="ml-auto flex items-center">
        {editor.isEditable && (
          <>
            <Tip label={unlinkLabel} align="end">
              <IconButton label={unlinkLabel} onClick={() => unlink(link, blocks)}>
                <Unlink size={14} />
              </IconButton>
            </Tip>
            <Slot name="linkedCardActions" editor={editor} node={node} getPos={getPos} />
          </>
        )}
        {children}
      </div>
    </div>
  );
}

const Notice = ({ children }: { children: ReactNode }): ReactNode => (
  <p role="status" className="px-3 text-sm leading-8 text-text-muted">
    {children}
  </p>
);

function Broken({ title, children }: { title: string; children?: ReactNode }): ReactNode {
  return (
    <div className="border-l-2 border-error text-sm">
      <div className="flex h-8 items-center gap-2 pl-2.5">
        <CircleAlert size={14} className="shrink-0 text-error" />
        {title}
      </div>
      {children && (
        <div className="border-t border-ui-line px-2.5 py-1.5 text-text-muted select-text">{children}</div>
      )}
    </div>
  );
}

export function LinkedBlockView(link: BlockViewProps): ReactNode {
  const { blockUid, originalFile } = link.node.attrs;
  const { blocks, isLoading } = useLinkedContent(link.node);
  const isLong = useMemo(() => isLongForLink(blocks), [blocks]);
  if (isLoading) return <Notice>Loading imported block...</Notice>;
  if (!blocks?.length) {
    return (
      <Broken title="Missing or outdated block">
        Block UID: <span className="font-mono">{blockUid}</span>
        {originalFile && ` in ${originalFile}`}
      </Broken>
    );
  }
  return (
    <>
      <ImportedBar link={link} blocks={blocks} unlinkLabel="Unlink to edit locally" />
      {isLong ? (
        <Notice>This block is too long to be shown here. It is sent all the same.</Notice>
      ) : (
        <div inert className="block-preview border-t border-ui-line">
          <BlockPreview blocks={blocks} source={link.editor.storage.source} />
        </div>
      )}
    </>
  );
}

export function LinkedFileView(link: BlockViewProps): ReactNode {
  const { originalFile, sectionUid } = link.node.attrs;
  const { blocks, isLoading } = useLinkedContent(link.node);
  const isLong = useMemo(() => isLongForLink(blocks), [blocks]);
  const [chosen, setIsCollapsed] = useState<boolean | null>(null);
  const isCollapsed = chosen ?? isLong;
  const outer = useContext(OuterLinks);
  const key = linkedBlockKey(String(originalFile), sectionUid ?? '');
  const chain = useMemo(() => [...outer, key], [outer, key]);
  const title = `Cannot load linked file: ${labelOf(link)}`;
  if (outer.includes(key)) return <Broken title={title}>It imports itself.</Broken>;
  if (outer.length > MOST_NESTED_LINKS)
    return <Broken title={title}>Its imports are nested too deeply.</Broken>;
  if (!blocks && !isLoading) return <Broken title={title} />;
  const toggle = isCollapsed ? 'Expand' : 'Collapse';
  return (
    <>
      <ImportedBar link={link} blocks={blocks ?? []} unlinkLabel="Unlink — inline all blocks locally">
        <Tip label={toggle} align="end">
          <IconButton
            label={toggle}
            aria-expanded={!isCollapsed}
            onClick={() => setIsCollapsed(!isCollapsed)}
          >
            {isCollapsed ? <ChevronRight size={14} /> : <ChevronDown size={14} />}
          </IconButton>
        </Tip>
      </ImportedBar>
      {isLoading && <Notice>Loading {labelOf(link)}…</Notice>}
      {!isCollapsed && blocks?.length === 0 && (
        <Notice>
          {sectionUid
            ? `The section is empty or no longer in ${labelOf(link)}.`
            : `${labelOf(link)} is empty.`}
        </Notice>
      )}
      {!isCollapsed && blocks && blocks.length > 0 && (
        <div className="border-t border-ui-line p-3">
          <OuterLinks value={chain}>
            <BlockPreview blocks={blocks} source={link.editor.storage.source} />
          </OuterLinks>
        </div>
      )}
    </>
  );
}

import { Node } from '@tiptap/core';
import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { openExtensionBrowser } from '../../../panels/openExtensionBrowser';
import { coreAttributes } from '../schema/coreAttributes';
import { type BlockViewProps, blockView } from '../views/blockView';

function MissingPluginBlockView({ node }: BlockViewProps): ReactNode {
  const { pluginId, pluginVersion, blockType, rawText } = node.attrs;
  const [isShown, setShown] = useState(false);
  return (
    <div className="flex gap-2 rounded-md border border-dashed border-warning/60 bg-warning/5 p-3 text-ui">
      <TriangleAlert size={14} className="mt-0.75 shrink-0 text-warning" />
      <div className="min-w-0 flex-1 space-y-1">
        <div className="font-semibold">
          Plugin Not Installed: {pluginId} {pluginVersion && `(v${pluginVersion} required)`}
        </div>
        <div>
          This <span className="font-mono">{blockType}</span> block cannot be displayed because{' '}
          <strong>{pluginId}</strong>
          {pluginVersion && ` v${pluginVersion}`} is not installed.{' '}
          <button
            type="button"
            className="text-accent hover:underline"
            onClick={() => void openExtensionBrowser()}
          >
            Install it from Extensions
          </button>{' '}
          to view and edit this content.
        </div>
        <div className="text-text-muted">
          The content is preserved in markdown format below (read-only):{' '}
          <button
            type="button"
            aria-expanded={isShown}
            className="text-accent hover:underline"
            onClick={() => setShown(!isShown)}
          >
            {isShown ? 'Hide' : 'Show'} Markdown
          </button>
        </div>
        {isShown && (
          <pre
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and its text is selected apart from the document's
            tabIndex={0}
            className="max-h-96 overflow-y-auto rounded bg-code-bg p-2 font-mono whitespace-pre-wrap select-text"
          >
            {rawText}
          </pre>
        )}
      </div>
    </div>
  );
}

/** Read as it stands: the framework would make a number of the version "1.0". */
const text = (name: string) => ({ parseHTML: (element: HTMLElement) => element.getAttribute(name) });

/** Keeps the text of a block whose plugin isn't installed. */
export const missingPluginBlock = Node.create({
  name: 'missingPluginBlock',
  group: 'block',
  atom: true,
  addAttributes: () =>
    coreAttributes('missingPluginBlock', { pluginVersion: text('pluginVersion'), rawText: text('rawText') }),
  parseHTML: () => [{ tag: 'div[data-type="missingPluginBlock"]' }],
  renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, 'data-type': 'missingPluginBlock' }],
  addNodeView: () => blockView({ Body: MissingPluginBlockView, bodyHeight: 96, framed: false }),
});

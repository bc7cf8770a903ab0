/*
 * Draws a warning card with a title, a reason and the block's Markdown behind a toggle. The caller
 * supplies all the content, and the card itself remembers just whether the text is open.
 * ExtensionsButton is a separate button, styled as a link, that opens the extension browser.
 */
import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { openExtensionBrowser } from '../../../panels/openExtensionBrowser';

export function ExtensionsButton({ children }: { children: ReactNode }): ReactNode {
  return (
    <button type="button" className="text-accent hover:underline" onClick={() => void openExtensionBrowser()}>
      {children}
    </button>
  );
}

interface KeptBlockCardProps {
  title: string;
  /** Why the block can't be shown. */
  children: ReactNode;
  /**
   * Called while rendering, and just when the Markdown is open, so a closed card doesn't pay for
   * producing the text. An open card calls it again on every render, so it must have no side
   * effects.
   */
  getText(): string;
}

/** Stands for a block whose plugin is disabled or not installed. */
export function KeptBlockCard({ title, children, getText }: KeptBlockCardProps): ReactNode {
  // Lives as long as the mounted card, so a card that is mounted anew starts closed.
  const [isShown, setShown] = useState(false);
  return (
    <div className="flex gap-2 rounded-md border border-dashed border-warning/60 bg-warning/5 p-3 text-ui">
      <TriangleAlert size={14} className="mt-0.75 shrink-0 text-warning" />
      <div className="min-w-0 flex-1 space-y-1">
        <div className="font-semibold">{title}</div>
        <div>{children}</div>
        <div className="text-text-muted">
          The content is preserved in markdown format below (read-only):{' '}
          <button
            type="button"
            aria-expanded={isShown}
            className="text-accent hover:underline"
            onClick={() => setShown(!isShown)}
          >
            {isShown ? 'Hide Markdown' : 'Show Markdown'}
          </button>
        </div>
        {isShown && (
          <pre
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and its text is selected apart from the document's
            tabIndex={0}
            className="max-h-96 overflow-y-auto rounded bg-code-bg p-2 font-mono whitespace-pre-wrap select-text"
          >
            {getText()}
          </pre>
        )}
      </div>
    </div>
  );
}

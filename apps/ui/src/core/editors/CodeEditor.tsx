import type { ReactNode } from 'react';

export interface CodeEditorProps {
  tabId: string;
  /** The file's text; empty for a streamed file. */
  content: string;
  source: string | null;
  panelId: string;
  isActive?: boolean;
  /** The core gives the file only in pieces. */
  streamable?: boolean;
  /** Bytes, of a streamed file. */
  fullSize?: number;
}

/** Shows a file's text. */
export function CodeEditor({ content }: CodeEditorProps): ReactNode {
  return <pre className="h-full overflow-auto p-4 font-mono text-base select-text">{content}</pre>;
}

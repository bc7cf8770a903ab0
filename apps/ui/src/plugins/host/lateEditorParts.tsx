// Loaded with the plugins, the editors would add a third to every start. So they follow when the page is idle, or are
// loaded for a bundle that names one of the members that need them.
import type { CodeEditorProps } from '@pelmor/sdk/ui';
import { type ReactNode, useEffect, useState } from 'react';

type EditorParts = typeof import('./editorParts');

export const NAMES_EDITOR_PARTS = /parsePelm\b|prosemirrorToMarkdown|getPelmorExtensions/;

let parts: EditorParts | undefined;

export async function loadEditorParts(): Promise<EditorParts> {
  parts ??= await import('./editorParts');
  return parts;
}

export function editorParts(): EditorParts {
  if (!parts) throw new Error('The editor is still loading. Try again in a moment.');
  return parts;
}

export function CodeEditor(properties: CodeEditorProps): ReactNode {
  const [loaded, setLoaded] = useState(parts);
  useEffect(() => {
    if (!loaded) void loadEditorParts().then(setLoaded);
  }, [loaded]);
  return loaded && <loaded.BlockCodeEditor {...properties} />;
}

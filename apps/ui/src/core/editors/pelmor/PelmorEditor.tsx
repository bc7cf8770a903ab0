import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { loadedText, NOT_UTF8, type ShownText } from '../../drafts/openTexts';
import { useFollowedFile } from '../../drafts/useFollowedFile';
import { Button } from '../../elements/Button';
import { ErrorBoundary } from '../../elements/ErrorBoundary';
import type { DocumentEditorProps } from '../../tabs/documentViews';
import { ChangedFileNotice } from '../ChangedFileNotice';
import { CodeEditor } from '../CodeEditor';
import { Notice } from '../Notice';
import { focusSelection } from './code/codeEditors';
import { dropBrokenExtensions } from './dropBrokenExtensions';
import { EditorOverlays } from './EditorOverlays';
import { goToEnd } from './tab/goTo';
import { LongDocument } from './tab/parseForEditor';
import { TabEditor, type TabEditorOptions } from './tab/TabEditor';
import { usePelmorExtensionsAndSchema } from './usePelmorExtensionsAndSchema';
import { DrawnEditor } from './views/DrawnEditor';

type BlocksProps = TabEditorOptions & { isActive: boolean };

function Blocks(properties: BlocksProps): ReactNode {
  const { tabId, source, file, extensions, isActive } = properties;
  const latest = useRef(properties);
  const [tab, setTab] = useState<TabEditor | null>(null);

  useLayoutEffect(() => {
    latest.current = properties;
  });
  // The text that the editor before this one has handed on is in the next render.
  const [madeFor, setMadeFor] = useState(extensions);
  useLayoutEffect(() => {
    if (madeFor !== extensions) return setMadeFor(extensions);
    const opened = new TabEditor({ ...latest.current, tabId, extensions });
    setTab(opened);
    return () => {
      opened.close();
      setTab(null);
    };
  }, [tabId, extensions, madeFor]);
  useLayoutEffect(() => tab?.load(), [tab]);
  useEffect(() => tab?.setSource(source), [tab, source]);
  useEffect(() => {
    if (!tab || !isActive) return;
    tab.activate();
    return () => tab.deactivate();
  }, [tab, isActive]);
  useFollowedFile(tabId, source, isActive && tab !== null);

  if (!tab) return null;
  const { editor } = tab;
  return (
    <>
      <ChangedFileNotice tabId={tabId} onDecided={() => focusSelection(editor.view)} />
      {!file.isUtf8 && <Notice isWarning>{NOT_UTF8}</Notice>}
      <div className="pelmor-scroller @container min-h-0 flex-1 overflow-x-hidden overflow-y-auto">
        <div className="pelmor-column">
          {isActive && <EditorOverlays editor={editor} />}
          <DrawnEditor editor={editor} />
          <div
            aria-hidden
            className="-mx-[100cqw] min-h-64 flex-1 cursor-text"
            onMouseDown={(event) => {
              if (event.button !== 0) return;
              event.preventDefault();
              goToEnd(editor.view);
            }}
          />
        </div>
      </div>
    </>
  );
}

/** Edits a document as blocks; as text when the schema rejects it, since a save would lose what has no room there, or it is long. */
export function PelmorEditor({ document, panelId, isActive }: DocumentEditorProps): ReactNode {
  const { tabId, content, source = null, notUtf8 } = document;
  const { finalExtensions: extensions } = usePelmorExtensionsAndSchema();
  const [file, setFile] = useState<ShownText>({ text: content ?? '', isUtf8: !notUtf8 });
  const [rejection, setRejection] = useState<Error | null>(null);
  const [allowsLong, setAllowsLong] = useState(false);
  const common = { tabId, panelId, source, isActive };

  const tryBlocks = () => {
    setFile({ ...file, text: loadedText(tabId) ?? file.text });
    setAllowsLong(rejection instanceof LongDocument);
    setRejection(null);
  };
  return (
    <div className="flex h-full flex-col bg-editor">
      {rejection === null && (
        <ErrorBoundary resetKey={extensions} onError={(error) => void dropBrokenExtensions(error)}>
          <Blocks
            {...common}
            file={file}
            extensions={extensions}
            allowsLong={allowsLong}
            onFileText={setFile}
            onRejected={setRejection}
          />
        </ErrorBoundary>
      )}
      {rejection !== null && (
        <>
          <Notice isWarning actions={<Button onClick={tryBlocks}>Show as Blocks</Button>}>
            This document is shown as text, because{' '}
            {rejection instanceof LongDocument
              ? 'it is so long that the window would stand still while it draws the blocks.'
              : `a block in it isn't built as its type requires: ${rejection.message}`}
          </Notice>
          <div className="min-h-0 flex-1">
            <CodeEditor {...common} content={file.text} isUtf8={file.isUtf8} />
          </div>
        </>
      )}
    </div>
  );
}

/*
 * Lets the user bring in a pasted curl command, or a file that is dropped or chosen. The chosen
 * source decides what the right side and the main button do: curl text is parsed at each edit,
 * previewed and turned into a file, while other sources lead to the file chooser. A dropped file
 * skips the source choice and is opened directly. The curl text, the busy state and the target
 * project live in the import dialog's store, and only the chosen source is local.
 */
import { Import, LoaderCircle, Upload } from 'lucide-react';
import { type ComponentProps, type ReactNode, useMemo, useState } from 'react';
import { bridge } from '../bridge';
import { matchesShortcut } from '../commands/keyboardShortcuts';
import { Button } from '../elements/Button';
import { classes } from '../elements/classes';
import { Overlay } from '../elements/Overlay';
import { fileName } from '../helpers/paths';
import { CurlPreviewBox, ImportBox } from './CurlPreviewBox';
import { chooseImportFile, createFromCurl, openImportFile } from './importActions';
import { projectNameFromSource } from './importProject';
import { CURL_SOURCE, EXAMPLE_CURL, IMPORT_SOURCES, type ImportSource } from './importSources';
import { parseCurlPreview } from './parseCurlPreview';
import { closeImportDialog, useImportDialogStore } from './useImportDialogStore';

/**
 * The properties are spread last, so a caller can override the type or the classes. Passing a
 * `className` replaces the look instead of adding to it.
 */
const TextButton = (properties: ComponentProps<'button'>): ReactNode => (
  <button type="button" className="text-accent enabled:hover:underline disabled:opacity-50" {...properties} />
);

function DropZone({ children }: { children: ReactNode }): ReactNode {
  // Only drives the highlight; whether a drop is accepted doesn't depend on it.
  const [isDraggedOver, setIsDraggedOver] = useState(false);
  return (
    <section
      aria-label="Drop zone"
      className={classes(
        'flex flex-col items-center gap-1 rounded-md border border-dashed p-4 text-center',
        isDraggedOver ? 'border-accent bg-accent/10' : 'border-text-muted/60',
      )}
      onDragOver={(event) => {
        // Browsers refuse drops by default, and without this call on drag over `onDrop` would not
        // fire.
        event.preventDefault();
        setIsDraggedOver(true);
      }}
      onDragLeave={() => setIsDraggedOver(false)}
      onDrop={(event) => {
        // Keeps the browser from handling the dropped file itself, such as by opening it in place
        // of the app.
        event.preventDefault();
        // A drop isn't followed by a drag leave event, so the highlight has to be removed here
        // too.
        setIsDraggedOver(false);
        // Takes the first file and ignores the others. Dragged text or a link brings no file, and
        // then nothing happens.
        const [file] = event.dataTransfer.files;
        // Web code can't read a path from a `File`, so the bridge supplies it.
        if (file) void openImportFile(bridge.utils.getPathForFile(file));
      }}
    >
      <Upload size={18} className="text-text-muted" />
      <p>Drop a collection, spec or HAR file here</p>
      <p className="text-text-muted">or {children}</p>
    </section>
  );
}

function SourceList({
  chosen,
  choose,
}: {
  /**
   * Compared by identity, so it has to be one of the objects in `IMPORT_SOURCES`; an equal copy
   * would leave no radio checked.
   */
  chosen: ImportSource;
  choose(source: ImportSource): void;
}): ReactNode {
  return (
    <div role="radiogroup" aria-label="Source">
      {IMPORT_SOURCES.map((source) => (
        <label
          key={source.id}
          className={classes(
            'flex h-7 items-center gap-2 rounded px-2',
            source === chosen ? 'bg-active' : 'hover:bg-hover',
          )}
        >
          <input
            type="radio"
            name="import-source"
            className="accent-accent"
            checked={source === chosen}
            onChange={() => choose(source)}
          />
          {source.name}
          <span className="ml-auto truncate text-sm text-text-muted">{source.detail}</span>
        </label>
      ))}
    </div>
  );
}

/** Brings a curl command or another tool's file into a new project. */
export default function ImportDialog(): ReactNode {
  // Subscribes to the whole store, so any change in it redraws the dialog.
  const { initialCurl, editedCurl, isBusy, project } = useImportDialogStore();
  const [source, setSource] = useState(CURL_SOURCE);
  // An edit wins even when it is empty, thanks to `??`, so the user can clear the field without
  // the example coming back. Without an edit, `||` lets an empty initial command fall through to
  // the example.
  const text = editedCurl ?? (initialCurl || EXAMPLE_CURL);
  const setText = (edited: string) => useImportDialogStore.setState({ editedCurl: edited });
  // Parses again only when the text changes, not when the source or the busy state does.
  const parsed = useMemo(() => parseCurlPreview(text), [text]);
  // A parse result is either an object with `error` or a preview. From here on, undefined stands
  // for text that can't be imported.
  const preview = 'error' in parsed ? undefined : parsed;
  const isCurl = source === CURL_SOURCE;
  // Checks the preview itself, because the keyboard shortcut in the text field gets here without
  // passing the button and its disabled state.
  const create = () => void (preview && createFromCurl(text, preview));
  // The drop zone offers this while curl is the chosen source too, so `chooseImportFile` can be
  // handed `CURL_SOURCE`.
  const chooseFile = () => void chooseImportFile(source);

  const curlProject = preview ? projectNameFromSource(preview.host) : '…';
  // For a file the name isn't known before one is chosen, so the footer describes it instead. A
  // project set in the store takes precedence over both texts.
  const newProject = isCurl ? curlProject : `named after the ${source.name} file`;
  const curlLabel = preview ? `Create ${preview.title}.pelm and open it` : 'Create file';
  return (
    <Overlay
      isLarge
      icon={<Import size={14} />}
      title="Bring your APIs"
      subtitle="Everything becomes plain .pelm files in your project. Your originals aren't changed."
      onClose={closeImportDialog}
      footer={
        <div className="flex min-w-0 flex-1 flex-wrap items-center justify-end gap-2 py-1.5">
          <p className="mr-auto truncate text-sm">
            Into a new project <span className="text-text">{project ? fileName(project) : newProject}</span>
          </p>
          <Button onClick={closeImportDialog}>Cancel</Button>
          <Button
            look="primary"
            className="max-w-full"
            disabled={isBusy || (isCurl && !preview)}
            onClick={isCurl ? create : chooseFile}
          >
            {isBusy && <LoaderCircle size={13} className="animate-spin" />}
            <span className="truncate">{isCurl ? curlLabel : `Choose ${source.name} file`}</span>
          </Button>
        </div>
      }
    >
      <div className="grid gap-4 overflow-y-auto p-3 sm:grid-cols-[16.5rem_minmax(0,1fr)]">
        <div className="flex flex-col gap-2">
          <DropZone>
            <TextButton disabled={isBusy} onClick={chooseFile}>
              choose a file
            </TextButton>
          </DropZone>
          <SourceList chosen={source} choose={setSource} />
        </div>
        <div className="flex min-w-0 flex-col gap-2">
          {isCurl ? (
            <>
              <div className="flex justify-between">
                <label htmlFor="import-curl">Paste a curl command</label>
                <TextButton onClick={() => setText(EXAMPLE_CURL)}>Reset example</TextButton>
              </div>
              <textarea
                id="import-curl"
                rows={5}
                spellCheck={false}
                value={text}
                className="shrink-0 resize-y rounded border border-border bg-editor p-2 font-mono"
                onChange={({ target }) => setText(target.value)}
                onKeyDown={(event) => {
                  // Other keys go on to the text field untouched, so typing and line breaks work
                  // as usual.
                  if (!matchesShortcut('SendRequest', event.nativeEvent)) return;
                  // Stops the key press from also editing the command that is about to be
                  // imported.
                  event.preventDefault();
                  create();
                }}
              />
              {'error' in parsed ? (
                <p role="status" className="rounded-md border border-border p-3 text-text-muted">
                  {parsed.error}
                </p>
              ) : (
                <CurlPreviewBox preview={parsed} />
              )}
            </>
          ) : (
            <ImportBox title="Waiting for a file">
              <p>
                Drop a {source.name} file on the left, or{' '}
                <TextButton disabled={isBusy} onClick={chooseFile}>
                  choose one
                </TextButton>
                . It opens in Pelmor with an Import button that converts it into .pelm files.
              </p>
            </ImportBox>
          )}
        </div>
      </div>
    </Overlay>
  );
}

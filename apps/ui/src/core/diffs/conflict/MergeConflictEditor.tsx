import type { EditorView } from '@codemirror/view';
import {
  type ConflictChoice,
  findOpenMarkers,
  groupConflictsByBlock,
  validatePelmFile,
} from '@pelmor/document';
import { useMutation } from '@tanstack/react-query';
import { ChevronDown, ChevronUp, RefreshCw, Undo2 } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useMemo, useRef, useState } from 'react';
import { toast } from 'sonner';
import { Notice } from '../../editors/Notice';
import { Button, IconButton } from '../../elements/Button';
import { ConfirmDialog } from '../../elements/ConfirmDialog';
import { Tip } from '../../elements/Tip';
import { useCoreEvent } from '../../events/useCoreEvent';
import { friendlyGitError } from '../../git/data/friendlyGitError';
import { Spinner } from '../../git/elements/Spinner';
import { counted } from '../../helpers/counted';
import { FileViewToggle } from '../elements/FileViewToggle';
import { LoadFailure, TabFrame, Waiting } from '../elements/TabFrame';
import { ConflictBlocksView } from './ConflictBlocksView';
import { ConflictName } from './ConflictName';
import { ConflictSourceEditor } from './ConflictSourceEditor';
import { chooseOnAllCards, keepAllBoth, markResolved, undoChoice } from './conflictActions';
import { applySourceChoice, jumpToConflict, replaceText } from './conflictEditing';
import {
  type ConflictFile,
  type ConflictText,
  changeConflict,
  hasEdits,
  isDocument,
  loadConflict,
  useConflictTexts,
} from './conflictTexts';

const BarButton = (button: ComponentProps<typeof IconButton>): ReactNode => (
  <Tip label={button.label} side="bottom" align="end">
    <IconButton {...button} />
  </Tip>
);

function AcceptAllButtons({
  isRendered,
  onChoice,
}: {
  isRendered: boolean;
  onChoice: (choice: ConflictChoice) => void;
}): ReactNode {
  const buttons = [
    ['current', 'All Current', 'Accept all current (HEAD) changes'],
    ['incoming', 'All Incoming', 'Accept all incoming changes'],
    ['both', 'Both', isRendered ? 'Keep both where the file stays valid' : 'Accept all, keep both'],
  ] as const;
  return buttons.map(([choice, name, tip]) => (
    <Tip key={choice} label={tip} side="bottom" align="end">
      <Button className="h-6 px-2 text-sm" onClick={() => onChoice(choice)}>
        {name}
      </Button>
    </Tip>
  ));
}

function progressOf(content: string, isPelm: boolean, isRendered: boolean) {
  const markers = findOpenMarkers(content).length;
  const left = counted(isRendered ? groupConflictsByBlock(content).length : markers, 'conflict');
  if (markers > 0) return { markers, left, badge: `${left} left`, color: 'text-warning' };
  const isValid = !isPelm || validatePelmFile(content).valid;
  return {
    markers,
    left,
    badge: isValid ? 'Resolved' : 'Not valid',
    color: isValid ? 'text-success' : 'text-error',
  };
}

interface LoadedConflictProps {
  conflict: ConflictFile;
  text: ConflictText;
  reloadButton: ReactNode;
  onReload: () => void;
}

function LoadedConflict({ conflict, text, reloadButton, onReload }: LoadedConflictProps): ReactNode {
  const { tabId, file } = conflict;
  const { content, base, view, undo, reloads, isOutdated } = text;
  const editor = useRef<EditorView>(null);
  const isPelm = isDocument(file);
  const isRendered = isPelm && view === 'rendered';
  const { markers, left, badge, color } = useMemo(
    () => progressOf(content, isPelm, isRendered),
    [content, isPelm, isRendered],
  );
  const save = useMutation({ mutationFn: () => markResolved(conflict, content), gcTime: 0 });
  const acceptAll = (choice: ConflictChoice) => {
    const view = editor.current;
    if (!view) chooseOnAllCards(tabId, choice);
    else if (isPelm && choice === 'both') replaceText(view, keepAllBoth(view.state.doc.toString()));
    else applySourceChoice(view, choice);
  };
  const jump = (which: 'next' | 'previous') => editor.current && jumpToConflict(editor.current, which);

  const header = (
    <>
      <ConflictName file={file} color={color} />
      <span role="status" className={`rounded-[3px] bg-current/12 px-1.5 py-px text-xs ${color}`}>
        {badge}
      </span>
      <div className="ml-auto flex flex-wrap items-center gap-1">
        {markers > 0 && <AcceptAllButtons isRendered={isRendered} onChoice={acceptAll} />}
        {!isRendered && markers > 1 && (
          <>
            <BarButton label="Previous conflict" onClick={() => jump('previous')}>
              <ChevronUp size={14} />
            </BarButton>
            <BarButton label="Next conflict" onClick={() => jump('next')}>
              <ChevronDown size={14} />
            </BarButton>
          </>
        )}
        {isRendered && undo.length > 0 && (
          <BarButton label="Undo last choice" onClick={() => undoChoice(tabId)}>
            <Undo2 size={14} />
          </BarButton>
        )}
        {reloadButton}
      </div>
    </>
  );
  const footer = (
    <>
      {isPelm && <FileViewToggle value={view} onChange={(view) => changeConflict(tabId, { view })} />}
      {markers > 0 ? (
        <p className="ml-auto text-sm text-text-muted">Resolve all {left} to continue</p>
      ) : (
        <Button look="primary" className="ml-auto" disabled={save.isPending} onClick={() => save.mutate()}>
          {save.isPending && <Spinner />} {save.isPending ? 'Saving…' : 'Mark as Resolved'}
        </Button>
      )}
    </>
  );
  return (
    <TabFrame header={header} footer={footer}>
      <div className="flex h-full flex-col">
        {isOutdated && (
          <Notice isWarning actions={<Button onClick={onReload}>Discard my choices and reload</Button>}>
            Another program has changed this file, so it was not written over.
          </Notice>
        )}
        {isRendered ? (
          <ConflictBlocksView tabId={tabId} content={content} base={base} />
        ) : (
          <ConflictSourceEditor key={reloads} tabId={tabId} isPelm={isPelm} viewRef={editor} />
        )}
      </div>
    </TabFrame>
  );
}

/** Resolves a text file: in its source, or on cards when it is a document. */
export function MergeConflictEditor(conflict: ConflictFile): ReactNode {
  const { tabId, file } = conflict;
  const text = useConflictTexts((texts) => texts[tabId]);
  const [isAsking, setIsAsking] = useState(false);
  const {
    mutate: load,
    isPending,
    error,
  } = useMutation({
    mutationFn: () => loadConflict(conflict),
    onMutate: () => setIsAsking(false),
    onError: (failure) => toast.error('Failed to load file', { description: friendlyGitError(failure) }),
  });
  useEffect(() => {
    if (!useConflictTexts.getState()[tabId] || !hasEdits(tabId)) load();
  }, [tabId, load]);
  // Choices made on an old text could not be saved.
  useCoreEvent('git:workingTreeChanged', () => {
    if (text && !hasEdits(tabId)) loadConflict(conflict).catch(() => {});
  });

  const reloadButton = (
    <BarButton
      label="Reload from disk"
      className="ml-auto"
      disabled={isPending}
      onClick={() => (hasEdits(tabId) ? setIsAsking(true) : load())}
    >
      <RefreshCw size={14} className={isPending ? 'animate-spin' : undefined} />
    </BarButton>
  );
  if (!text) {
    return (
      <TabFrame
        header={
          <>
            <ConflictName file={file} />
            {reloadButton}
          </>
        }
      >
        {error ? <LoadFailure title="Failed to load file" error={error} /> : <Waiting />}
      </TabFrame>
    );
  }
  return (
    <>
      <LoadedConflict conflict={conflict} text={text} reloadButton={reloadButton} onReload={() => load()} />
      {isAsking && (
        <ConfirmDialog
          title="Reload from disk?"
          message="Your choices and edits in this tab will be lost."
          confirmLabel="Reload"
          variant="danger"
          onConfirm={() => load()}
          onCancel={() => setIsAsking(false)}
        />
      )}
    </>
  );
}

/*
 * Turns what the user does into finished steps of the tour. Plugin events report responses and a
 * chosen environment, while the headers and reuse steps are read from the document in the editor.
 * Both routes end in `markGettingStartedStep`, and an answered request also saves the tour's
 * files.
 */
import type { ResponseObject } from '@pelmor/contract';
import { useEffect } from 'react';
import { toast } from 'sonner';
import { subscribePluginEvent } from '../../plugins/pluginEvents';
import { usePelmorEditorStore } from '../editors/pelmor/usePelmorEditorStore';
import { HEADERS_FILE, REUSE_FILE } from '../getting-started/gettingStartedSteps';
import { markGettingStartedStep, useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { fileName } from '../helpers/paths';
import { useSettingsStore } from '../settings/settingsStore';
import { saveTourFiles } from './saveTourFiles';

function detectTourBlocks(): { headers: boolean; linked: boolean } {
  const { editor } = usePelmorEditorStore.getState();
  const found = { headers: false, linked: false };
  if (!editor || editor.isDestroyed) return found;
  editor.state.doc.descendants(({ type: { name }, isTextblock }) => {
    found.headers ||= name === 'headers-table';
    found.linked ||= name === 'linkedBlock' || name === 'linkedFile';
    // Returning false skips a node's children, not its siblings. Text blocks and tables aren't
    // entered, and once both kinds are found nothing deeper is searched.
    return !isTextblock && name !== 'table' && !(found.headers && found.linked);
  });
  return found;
}

function markBlocks(steps: { headers: boolean; reuse: boolean }): void {
  const { done } = useGettingStartedStore.getState();
  // Spares the walk through the document when each step asked about is already done, which matters
  // because this runs on every edit.
  if ((done.headers || !steps.headers) && (done.reuse || !steps.reuse)) return;
  const { headers, linked } = detectTourBlocks();
  if (steps.headers && headers) markGettingStartedStep('headers');
  if (steps.reuse && linked) markGettingStartedStep('reuse');
}

/**
 * Any status code counts as an answer, so a 404 completes the step as well.
 */
function followResponse(response: Partial<ResponseObject>): void {
  // Nothing answered: the request was refused, or stopped before it was sent.
  if (!response.statusCode) return;
  // Read before the step is marked below; afterwards `done.send` would be set and the toast would
  // never show. With the `send` tip open the toast is left out.
  const { done, tipStep } = useGettingStartedStore.getState();
  if (!done.send && tipStep !== 'send') {
    const isInHistory = useSettingsStore.getState().settings?.history?.enabled;
    toast.success("Nice, that's your first response", {
      description: isInHistory
        ? "It's in the response panel, and also saved in History."
        : "It's in the response panel.",
    });
  }
  markGettingStartedStep('send');
  markBlocks({ headers: true, reuse: true });
  void saveTourFiles();
}

/** Marks the steps that show in plugin events and in the tour's documents. */
export function useTourProgressEvents(): void {
  useEffect(
    () =>
      subscribePluginEvent('response:received', ({ response }) => followResponse(response as ResponseObject)),
    [],
  );
  useEffect(
    () =>
      subscribePluginEvent('environment:changed', ({ envPath }) => {
        if (envPath) markGettingStartedStep('selectEnv');
      }),
    [],
  );

  const editor = usePelmorEditorStore((store) => store.editor);
  const file = usePelmorEditorStore((store) => fileName(store.filePath ?? ''));
  useEffect(() => {
    if (!editor || (file !== HEADERS_FILE && file !== REUSE_FILE)) return;
    const check = () => markBlocks({ headers: file === HEADERS_FILE, reuse: file === REUSE_FILE });
    // The block may already be in the file when it opens, and no update event would tell of it.
    check();
    editor.on('update', check);
    // Takes the listener off when the editor or file changes, so a check for the former file can't
    // mark steps in the next one.
    return () => void editor.off('update', check);
  }, [editor, file]);
}

/*
 * Keeps a tip's position in step with the page while it is shown. When the step, the editor or the
 * environment editor's state changes, the effect first brings the target into view and then
 * measures through `placeTourTip`. Later measurements come from scrolling, resizing, editor
 * transactions and a timer, which catches moves that raise none of those events.
 */
import type { Editor } from '@tiptap/core';
import { type RefObject, useEffect, useState } from 'react';
import { goToEnd } from '../editors/pelmor/tab/goTo';
import { type StepId, stepById } from '../getting-started/gettingStartedSteps';
import { useGettingStartedStore } from '../getting-started/useGettingStartedStore';
import { openExtensionBrowser } from '../panels/openExtensionBrowser';
import { setResponsePanelOpen } from '../panels/responsePanelPosition';
import { showLeftView } from '../panels/showLeftView';
import { PLUGIN_ACTIONS, type Placement, placeTourTip } from './placeTourTip';

const MEASURE_EVERY_MS = 300;
const ASSUMED_HEIGHT = 160;

function focusEnd(editor: Editor, id: StepId): void {
  const isTyped = (id === 'headers' || id === 'reuse') && !useGettingStartedStore.getState().done[id];
  // The end of a request is its address, where what the tip asks for would be taken as text.
  if (isTyped) goToEnd(editor.view);
  else editor.commands.focus('end');
}

/** Brings what a step is about into view. */
async function prepareTourTarget(id: StepId, editor: Editor | null, isEnvEditorOpen: boolean): Promise<void> {
  const { target } = stepById(id);
  // Opens the list of steps for a step about the card and folds it for the others, where it could
  // take up the tip's room.
  useGettingStartedStore.getState().setExpanded(target === 'card');
  if (target === 'envEditor' && isEnvEditorOpen) setResponsePanelOpen(false);
  else if (editor) focusEnd(editor, id);
  else if (target === 'sidebar') await showLeftView('gitSourceControl');
  else if (target === 'plugins' || (target === 'pluginActions' && !document.querySelector(PLUGIN_ACTIONS)))
    await openExtensionBrowser();
}

/** Where a step's tip stands, following whatever moves its target; nothing until that was measured. */
export function useTipPlacement(
  id: StepId,
  editor: Editor | null,
  isEnvEditorOpen: boolean,
  box: RefObject<HTMLElement | null>,
) {
  const [placement, setPlacement] = useState<Placement>();
  useEffect(() => {
    void prepareTourTarget(id, editor, isEnvEditorOpen);
    let frame = 0;
    const measure = () => {
      // Before the tip is rendered there is no height to read, so the first placement uses 160; a
      // later measurement puts in the real one.
      const now = placeTourTip(id, editor, isEnvEditorOpen, box.current?.offsetHeight ?? ASSUMED_HEIGHT);
      // Handing back the old object when nothing moved lets React skip the render, which would
      // otherwise come about three times a second.
      setPlacement((before) => (JSON.stringify(before) === JSON.stringify(now) ? before : now));
    };
    // Drops the frame still waiting, so a burst of events leads to one measurement per frame.
    const measureSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(measure);
    };
    measureSoon();
    const timer = setInterval(measureSoon, MEASURE_EVERY_MS);
    const listening = new AbortController();
    // Scroll events of inner elements don't bubble up to the window; only capturing sees them.
    for (const event of ['scroll', 'resize'])
      window.addEventListener(event, measureSoon, { capture: true, signal: listening.signal });
    editor?.on('transaction', measureSoon);
    // Runs on each change of step or editor too; without it, old listeners would go on placing the
    // tip for the former step.
    return () => {
      cancelAnimationFrame(frame);
      clearInterval(timer);
      listening.abort();
      editor?.off('transaction', measureSoon);
    };
  }, [id, editor, isEnvEditorOpen, box]);
  return placement;
}

import type { Node } from '@tiptap/pm/model';
import { Crosshair, RotateCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { toast } from 'sonner';
import { sectionsOf } from '../../editors/pelmor/sections/sections';
import { usePelmorEditorStore } from '../../editors/pelmor/usePelmorEditorStore';
import { startRun } from '../runActions';
import { isSecondClick } from '../useRunPress';
import { CardButton } from './cardParts';

/** Where a section begins; null when the document has no such section. */
export function positionAfterRequestSeparator(doc: Node, sectionIndex: number): number | null {
  const section = sectionsOf(doc)[Math.max(0, sectionIndex)];
  if (!section) return null;
  const end = section.from + (section.separator?.nodeSize ?? 0);
  return end < doc.content.size ? end : section.from;
}

interface ResponseSectionActionsProps {
  tabId: string;
  sectionIndex: number;
  separatorUid: unknown;
  showJump: boolean;
}

export function ResponseSectionActions({
  tabId,
  sectionIndex,
  separatorUid,
  showJump,
}: ResponseSectionActionsProps): ReactNode {
  const editor = usePelmorEditorStore((store) =>
    store.editor?.storage.tabId === tabId ? store.editor : null,
  );
  const stateOf = (tip: string) =>
    editor && !editor.isDestroyed ? { tip } : { tip: "Open this request's file to use this", disabled: true };
  const jump = () => {
    const pos = editor && positionAfterRequestSeparator(editor.state.doc, Math.floor(sectionIndex));
    if (pos === null) toast.info("That request isn't in the file anymore");
    else window.dispatchEvent(new CustomEvent('pelmor:scroll-to-block-pos', { detail: { pos } }));
  };
  return (
    <>
      {showJump && (
        <CardButton label="Jump to request" icon={Crosshair} onClick={jump} {...stateOf('Jump to request')} />
      )}
      <CardButton
        label="Retry request"
        icon={RotateCw}
        onClick={(event) => isSecondClick(event) || startRun(editor, { index: sectionIndex, separatorUid })}
        {...stateOf('Send this request again')}
      />
    </>
  );
}

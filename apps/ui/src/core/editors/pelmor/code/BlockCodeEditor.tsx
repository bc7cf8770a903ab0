import type { CodeEditorProps } from '@pelmor/sdk/ui';
import { type ReactNode, useContext, useLayoutEffect, useRef } from 'react';
import { FollowVariableValues } from '../variables/FollowVariableValues';
import { whenNearViewport } from '../views/whenNearViewport';
import { BlockCode } from './BlockCode';
import { InResponsePanelContext } from './InResponsePanelContext';

/** The `CodeEditor` of plugins: for the `body` of a block, or for a `value` of their own. */
export function BlockCodeEditor(properties: CodeEditorProps): ReactNode {
  const host = useRef<HTMLDivElement>(null);
  const code = useRef<BlockCode>(null);
  const isInResponsePanel = useContext(InResponsePanelContext);

  // biome-ignore lint/correctness/useExhaustiveDependencies: later properties come through `update`.
  useLayoutEffect(() => {
    const made = new BlockCode(properties, isInResponsePanel);
    code.current = made;
    host.current?.replaceChildren(made.dom);
    // Outside a document there are few, and the response panel looks for matches in all of them.
    const isLate = Boolean(properties.tiptapProps) && !isInResponsePanel;
    if (!isLate) made.ensure();
    const stopWaiting = isLate ? whenNearViewport(made.dom, () => made.ensure()) : undefined;
    return () => {
      stopWaiting?.();
      made.destroy();
    };
  }, [isInResponsePanel]);
  useLayoutEffect(() => code.current?.update(properties));

  return (
    <>
      <div ref={host} contentEditable={false} className="h-full max-h-[inherit] min-w-0" />
      {!properties.tiptapProps && <FollowVariableValues />}
    </>
  );
}

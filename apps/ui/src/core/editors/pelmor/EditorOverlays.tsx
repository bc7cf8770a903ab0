import type { Editor } from '@tiptap/core';
import type { ComponentType, ReactNode } from 'react';
import { ErrorBoundary } from '../../elements/ErrorBoundary';
import { DocumentFind } from './find/DocumentFind';
import { PelmorDragMenu } from './handle/PelmorDragMenu';
import { ReplaceBlockDialog } from './paste/ReplaceBlockDialog';
import { FollowVariableValues } from './variables/FollowVariableValues';

const overlays: ComponentType<{ editor: Editor }>[] = [
  PelmorDragMenu,
  DocumentFind,
  FollowVariableValues,
  ReplaceBlockDialog,
];

/** What is drawn beside the active document, in its column: a block would clip it. */
export function EditorOverlays({ editor }: { editor: Editor }): ReactNode {
  return overlays.map((Overlay, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
    <ErrorBoundary key={index} fallback={null}>
      <Overlay editor={editor} />
    </ErrorBoundary>
  ));
}

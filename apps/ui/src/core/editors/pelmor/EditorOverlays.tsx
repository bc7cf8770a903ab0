import type { Editor } from '@tiptap/core';
import type { ComponentType, ReactNode } from 'react';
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
  // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
  return overlays.map((Overlay, index) => <Overlay key={index} editor={editor} />);
}

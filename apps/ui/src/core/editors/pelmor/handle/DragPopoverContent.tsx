import type { ShortcutName } from '@pelmor/contract';
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { ExternalLink } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type ComponentType, type KeyboardEvent, type ReactNode, useState } from 'react';
import { getBlockDocsUrl } from '../../../../plugins/blockRegistries';
import { getContextMenuItems } from '../../../../plugins/usePluginStore';
import { bridge } from '../../../bridge';
import { matchesShortcut, shortcutLabel } from '../../../commands/keyboardShortcuts';
import { ErrorBoundary } from '../../../elements/ErrorBoundary';
import { KeyCombo } from '../../../elements/KeyCombo';
import { menuClasses } from '../../../elements/menuClasses';
import { isSeparator } from '../sections/sections';
import { type BlockActions, blockActions } from './blockActions';

const ACTION_KEYS: [ShortcutName, keyof BlockActions][] = [
  ['DeleteBlock', 'deleteNode'],
  ['Copy', 'copyNode'],
  ['Cut', 'cutNode'],
  ['LinkBlock', 'linkNode'],
  ['DuplicateBlock', 'duplicateNode'],
  ['AddBlockAbove', 'handleAddBlockAbove'],
  ['AddBlockBelow', 'handleAddBlockBelow'],
];

interface DragMenuItemProps {
  label: string;
  shortcut?: ShortcutName;
  icon?: ComponentType<{ size?: number }>;
  onClick(): unknown;
}

function DragMenuItem({ label, shortcut, icon: Icon, onClick }: DragMenuItemProps): ReactNode {
  return (
    <DropdownMenu.Item className={menuClasses.row} onSelect={() => void onClick()}>
      {Icon && (
        <ErrorBoundary fallback={null}>
          <Icon size={14} />
        </ErrorBoundary>
      )}
      {label}
      {shortcut && <KeyCombo keys={shortcutLabel(shortcut)} size="sm" className="ml-auto pl-6" />}
    </DropdownMenu.Item>
  );
}

const Divider = (): ReactNode => <DropdownMenu.Separator className={menuClasses.separator} />;

const focusFirstRow = (menu: HTMLElement | null) => {
  if (menu) requestAnimationFrame(() => menu.querySelector<HTMLElement>('[role="menuitem"]')?.focus());
};

/** The editor, or a field or code editor in one of its blocks. */
function focusedIn({ view }: Editor): HTMLElement {
  const focused = document.activeElement;
  return focused instanceof HTMLElement && view.dom.contains(focused) ? focused : view.dom;
}

interface DragPopoverContentProps {
  editor: Editor;
  pos: number;
  node: Node;
  close(): void;
}

/** The menu of a block, or of the section that a separator starts. */
export function DragPopoverContent({ editor, pos, node, close }: DragPopoverContentProps): ReactNode {
  const [openedFrom] = useState(() => focusedIn(editor));
  const actions = blockActions(editor, pos, node);
  const noun = isSeparator(node) ? 'Request' : 'Block';
  /** The key does the same to a selected block. Of a request, it would take the title alone. */
  const keyOutside = (shortcut: ShortcutName) => (noun === 'Block' ? shortcut : undefined);
  const target = { node, nodeType: node.type.name, pos };
  const pluginItems = getContextMenuItems('block', target);
  const docsUrl = getBlockDocsUrl(node.type.name, node.attrs, node);

  const press = (event: KeyboardEvent) => {
    const [, action] = ACTION_KEYS.find(([shortcut]) => matchesShortcut(shortcut, event)) ?? [];
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    close();
    void actions[action]();
  };

  return (
    <DropdownMenu.Content
      ref={focusFirstRow}
      aria-label={`${noun} menu`}
      aria-labelledby={undefined}
      side="right"
      align="start"
      sideOffset={8}
      collisionPadding={6}
      loop
      className={menuClasses.panel}
      onKeyDownCapture={press}
      onCloseAutoFocus={(event) => {
        event.preventDefault();
        if (document.activeElement !== document.body || editor.isDestroyed) return;
        if (openedFrom !== editor.view.dom && openedFrom.isConnected) openedFrom.focus();
        else editor.view.focus();
      }}
    >
      {noun === 'Block' && (
        <>
          <DragMenuItem label="Add Block Above" onClick={actions.handleAddBlockAbove} />
          <DragMenuItem label="Add Block Below" onClick={actions.handleAddBlockBelow} />
          <Divider />
        </>
      )}
      <DragMenuItem label={`Copy ${noun}`} shortcut={keyOutside('Copy')} onClick={actions.copyNode} />
      <DragMenuItem label={`Cut ${noun}`} shortcut={keyOutside('Cut')} onClick={actions.cutNode} />
      {node.attrs.uid && <DragMenuItem label={`Link ${noun}`} onClick={actions.linkNode} />}
      <Divider />
      <DragMenuItem
        label={noun === 'Block' ? 'Delete' : 'Delete Request'}
        shortcut={keyOutside('DeleteBlock')}
        onClick={actions.deleteNode}
      />
      {pluginItems.length > 0 && <Divider />}
      {pluginItems.map(({ id, label, icon, action }) => (
        <DragMenuItem key={id} label={label} icon={icon} onClick={() => action(target)} />
      ))}
      {docsUrl && <Divider />}
      {docsUrl && (
        <DragMenuItem
          label="Open Documentation"
          icon={ExternalLink}
          onClick={() => bridge.utils.openExternalUrl(docsUrl)}
        />
      )}
    </DropdownMenu.Content>
  );
}

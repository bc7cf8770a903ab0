import type { TabContent } from '@pelmor/contract';
import { type ComponentType, type ReactNode, Suspense } from 'react';

/**
 * The places where features add components, with the properties that those get. A feature that offers a place of its
 * own adds it by `declare module`.
 */
export interface Slots {
  /** Mounted once, for overlays and for hooks that run as long as the window. */
  window: object;
  titleBarLeft: object;
  titleBarRight: object;
  statusBarLeft: object;
  statusBarRight: object;
  /** Beside the terminals' tabs, or as the last row of their list. */
  newTerminal: { variant: 'icon' | 'row' };
  /** Takes the place of the first left tab's view while find in files is open. */
  searchView: object;
  /** Right of the main panel's tabs. */
  mainPanelActions: object;
  /** A column right of the main panel's content. */
  mainPanelAside: object;
  /** Floats over the main panel's content. */
  overMainPanel: object;
  /** Above the document that shows. */
  documentHeader: { document: TabContent };
  /** At the right end of that header. */
  documentActions: { document: TabContent };
}

export type SlotItem = {
  [Name in keyof Slots]: {
    slot: Name;
    /** Lower comes first; 0 when absent. */
    order?: number;
    View: ComponentType<Slots[Name]>;
  };
}[keyof Slots];

const items: SlotItem[] = [];

export function addSlotItems(added: readonly SlotItem[]): void {
  items.push(...added);
  items.sort((one, other) => (one.order ?? 0) - (other.order ?? 0));
}

/** What the features handed in for a place. Each item may be `lazy`. */
export function Slot<Name extends keyof Slots>({
  name,
  ...properties
}: { name: Name } & Slots[Name]): ReactNode {
  return items.map(({ slot, View }, index) => {
    const Item = View as ComponentType<object>;
    return (
      slot === name && (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list is complete before the first paint
        <Suspense key={index}>
          <Item {...properties} />
        </Suspense>
      )
    );
  });
}

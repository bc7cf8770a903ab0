// What core and page say to each other over their socket.
import type { CallScope } from '@pelmor/contract';
import type { MessageOptions, OpenOptions, SaveOptions } from './index';

/** Page to core. */
export type PageMessage =
  | ['ask', id: number, channel: string, args: unknown[], scope?: CallScope]
  | ['tell', channel: string, args: unknown[], scope?: CallScope]
  | ['listens', channel: string, listens: boolean]
  /** How many bytes the page has taken in since it last said so. */
  | ['took', bytes: number];

/** Core to page. */
export type CoreMessage =
  | ['answer', id: number, result: unknown]
  | ['failure', id: number, failure: { message: string; code?: string }]
  | ['push', channel: string, args: unknown[]];

/** Core to page, alone in a message of the socket: stands for encoded messages that the page must fetch. */
export type LargeMessage = ['large', address: string, bytes: number];

export const WORKBENCH_ORIGIN = 'http://pelmor.localhost';
export const BRIDGE_PATH = '/shell/bridge';
/** The shell's own channels begin with this; no handler of the core can take one. */
export const OWN = 'shell:';

/** A menu item as the page draws it; the core knows by its id what it does. */
export interface MenuEntry {
  id: number;
  separator?: boolean;
  label: string;
  sublabel?: string;
  tooltip?: string;
  enabled: boolean;
  accelerator?: string;
  submenu?: MenuEntry[];
}

export interface Place {
  name: string;
  path: string;
}

/** What a file chooser begins with. */
export interface ChooserStart {
  folder: string;
  /** The name to begin with, when saving. */
  name: string;
  places: Place[];
  recent: Place[];
  separator: string;
}

export type Question =
  | { kind: 'message'; options: MessageOptions }
  | { kind: 'open'; options: OpenOptions; start: ChooserStart }
  | { kind: 'save'; options: SaveOptions; start: ChooserStart }
  | { kind: 'menu'; entries: MenuEntry[]; position?: { x: number; y: number } };

export interface FolderEntry {
  name: string;
  isFolder: boolean;
  isHidden: boolean;
  size: number;
  modified: number;
}

export interface FolderListing {
  /** The folder that a typed path led to. */
  path: string;
  parent: string | null;
  entries: FolderEntry[];
  /** Set when the path led to a file. */
  file?: string;
}

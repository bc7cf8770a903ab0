import type { SidebarId, SidebarTabType } from '@pelmor/contract';
import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';

export interface SidebarTabDescription {
  title: string;
  icon: LucideIcon;
  side: SidebarId;
  /** Stays mounted while another tab of its side is shown. Load it with `lazy`, unless the first paint shows it. */
  view: ComponentType;
  /** Drawn over the icon in the bar. */
  Badge?: ComponentType;
}

export type SidebarTabTypes = Partial<Record<Exclude<SidebarTabType, 'custom'>, SidebarTabDescription>>;

/** Filled by the features; the bars and the views read it. A tab without a row here isn't shown. */
export const sidebarTabTypes: SidebarTabTypes = {};

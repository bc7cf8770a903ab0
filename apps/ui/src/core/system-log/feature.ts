/*
 * Registers the `logs` tab type, whose screen code loads on demand.
 */
import { preloadable } from '@pelmor/sdk/ui';
import { SquareTerminal } from 'lucide-react';
import type { Feature } from '../feature/Feature';
import type { TabScreenProps } from '../tabs/tabTypes';

/**
 * The screen is a named export, so it is wrapped as a `default`.
 */
const screen = preloadable<TabScreenProps>(async () => ({
  default: (await import('./SystemLogTab')).SystemLogTab,
}));

export const systemLogFeature = {
  tabTypes: { logs: { title: 'System Logs', icon: SquareTerminal, screen } },
} satisfies Feature;

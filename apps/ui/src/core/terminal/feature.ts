/*
 * Describes the terminal to the application: a tab type whose screen is imported only when first
 * rendered, and the button for the slot that starts new terminals.
 */
import { SquareTerminal } from 'lucide-react';
import { lazy } from 'react';
import type { Feature } from '../feature/Feature';
import { NewTerminalButton } from './NewTerminalButton';

export const terminalFeature = {
  tabTypes: {
    terminal: {
      title: 'Terminal',
      icon: SquareTerminal,
      canBeDuplicated: true,
      sharesScreen: true,
      screen: lazy(() =>
        import('./TerminalTabsHost').then(({ TerminalTabsHost }) => ({ default: TerminalTabsHost })),
      ),
    },
  },
  items: [{ slot: 'newTerminal', View: NewTerminalButton }],
} satisfies Feature;

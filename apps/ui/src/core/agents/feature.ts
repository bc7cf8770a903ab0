/*
 * Puts the MCP button into the right side of the status bar.
 */
import type { Feature } from '../feature/Feature';
import { McpButton } from './McpButton';

export const agentsFeature = {
  items: [{ slot: 'statusBarRight', order: 20, View: McpButton }],
} satisfies Feature;

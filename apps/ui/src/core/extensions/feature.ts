/*
 * Declares what the extensions feature adds to the application: a view in the left sidebar and a
 * tab type, whose code is loaded on first render.
 */
import { Blocks } from 'lucide-react';
import { lazy } from 'react';
import type { Feature } from '../feature/Feature';

/**
 * `satisfies` checks the shape yet keeps the exact keys in the type, so names such as
 * `extensionDetails` can be derived from it.
 */
export const extensionsFeature = {
  sidebarViews: {
    extensionBrowser: {
      title: 'Extensions',
      icon: Blocks,
      side: 'left',
      view: lazy(() => import('./browser/ExtensionBrowser')),
    },
  },
  tabTypes: {
    extensionDetails: {
      title: 'Extension',
      icon: Blocks,
      screen: lazy(() => import('./details/ExtensionDetailsScreen')),
    },
  },
} satisfies Feature;

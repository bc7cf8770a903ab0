/*
 * Registers the project setup tab, whose screen is loaded when first shown, and a command that
 * opens it even when the project already has documents.
 */
import { FolderCog } from 'lucide-react';
import { lazy } from 'react';
import type { Feature } from '../feature/Feature';
import { openProjectSetupTab } from './openProjectSetupTab';

export const projectSetupFeature = {
  tabTypes: {
    projectSetup: {
      title: 'Project Setup',
      icon: FolderCog,
      screen: lazy(() => import('./ProjectSetupTab')),
    },
  },
  commands: [
    {
      name: 'project-setup',
      label: 'Set up project from existing files',
      description: 'Bring in OpenAPI specs and .env templates from this folder',
      icon: FolderCog,
      // With `force` the scan is skipped, so false can only mean that no project is open.
      action: async () => {
        if (!(await openProjectSetupTab({ force: true }))) throw new Error('Open a project first.');
      },
    },
  ],
} satisfies Feature;

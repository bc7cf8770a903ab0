import { lazy } from 'react';
import type { Feature } from '../../feature/Feature';
import { openBlockMenu } from './handle/useBlockMenuStore';
import { usePelmorEditorStore } from './usePelmorEditorStore';

const loadEditor = () => import('./PelmorEditor').then(({ PelmorEditor }) => ({ default: PelmorEditor }));

export const blockEditorFeature = {
  commands: [
    {
      name: 'blockMenu',
      label: 'Block Menu',
      shortcut: 'BlockMenu',
      keyWorksIn: ['editor'],
      condition: () => usePelmorEditorStore.getState().editor?.isEditable === true,
      action: openBlockMenu,
    },
  ],
  editors: [
    {
      accepts: ({ title, source, streamable, unsupported }) =>
        (source ?? title).endsWith('.pelm') && !streamable && !unsupported,
      Editor: lazy(loadEditor),
    },
  ],
  whenIdle: loadEditor,
} satisfies Feature;

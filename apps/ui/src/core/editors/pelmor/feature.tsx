import { lazy } from 'react';
import type { Feature } from '../../feature/Feature';

const loadEditor = () => import('./PelmorEditor').then(({ PelmorEditor }) => ({ default: PelmorEditor }));

export const blockEditorFeature = {
  editors: [
    {
      accepts: ({ title, source, streamable, unsupported }) =>
        (source ?? title).endsWith('.pelm') && !streamable && !unsupported,
      Editor: lazy(loadEditor),
    },
  ],
  whenIdle: loadEditor,
} satisfies Feature;

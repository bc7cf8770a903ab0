import { CircleHelp } from 'lucide-react';
import { lazy } from 'react';
import { useHelpStore } from '../../elements/HelpModal';
import type { Feature } from '../../feature/Feature';
import { openBlockMenu } from './handle/useBlockMenuStore';
import { usePelmorEditorStore } from './usePelmorEditorStore';

const loadEditor = () => import('./PelmorEditor').then(({ PelmorEditor }) => ({ default: PelmorEditor }));

const LONG_TEXT = 100_000;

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
    {
      name: 'help-runtime-variables',
      label: 'Help: Runtime Variables',
      description: 'Learn about capturing values from responses',
      icon: CircleHelp,
      action: async () => {
        const { RuntimeVariablesHelp } = await import('./nodes/RuntimeVariablesHelp');
        useHelpStore.getState().showHelp('Runtime Variables', <RuntimeVariablesHelp />);
      },
    },
  ],
  editors: [
    {
      accepts: ({ title, source, streamable, unsupported }) =>
        (source ?? title).endsWith('.pelm') && !streamable && !unsupported,
      Editor: lazy(loadEditor),
      prepare: ({ tabId, content }) =>
        content && content.length > LONG_TEXT
          ? import('./tab/readAhead')
              .then(({ readAhead }) => readAhead(tabId, content))
              // It fails again in the editor, which says so.
              .catch(() => {})
          : undefined,
    },
  ],
  whenIdle: loadEditor,
} satisfies Feature;

import { preloadable } from '@pelmor/sdk/ui';
import { Layers } from 'lucide-react';
import { bridge } from '../bridge';
import type { Feature } from '../feature/Feature';
import { rememberPlace } from '../focus/rememberPlace';
import { cachedProject } from '../project/useAppState';
import { showTab } from '../tabs/panelTabs';
import { environmentDrafts } from './environmentDrafts';
import { requestEnvEditorFocus } from './useEnvEditorStore';

const screen = preloadable<object>(() =>
  import('./EnvironmentEditorTab').then(({ EnvironmentEditorTab }) => ({ default: EnvironmentEditorTab })),
);

/** A Mod-click on a variable in a document leads to its row. */
async function showVariable(event: Event): Promise<void> {
  const { variableName: varKey, variableType, hasValue } = (event as CustomEvent).detail;
  if (variableType !== 'env') return;
  const place = rememberPlace();
  const { activeEnv, activeProfile } = await bridge.env.load();
  const project = cachedProject();
  if (project)
    requestEnvEditorFocus(project, {
      envPath: activeEnv ?? '',
      varKey,
      hasValue,
      profile: activeProfile ?? 'default',
    });
  await showTab('environmentEditor', 'Environments', place);
}

export const environmentEditorFeature = {
  tabTypes: {
    environmentEditor: {
      title: 'Environments',
      icon: Layers,
      screen,
      drafts: environmentDrafts,
    },
  },
  whenIdle: screen.preload,
  start: () => window.addEventListener('variable-click', showVariable),
} satisfies Feature;

import { environmentLabel } from '@pelmor/engine';
import { ChevronRight, Layers } from 'lucide-react';
import type { ReactNode } from 'react';
import { lateOverlay } from '../../elements/lateOverlay';
import { fileName } from '../../helpers/paths';
import { TitleBarButton } from '../../layout/TitleBarButton';
import { useEnvironments, useEnvProfiles } from '../environmentQueries';

export const environmentPicker = lateOverlay(() => import('./EnvironmentPicker'));

export function EnvironmentButton(): ReactNode {
  const { data: loaded } = useEnvironments();
  const { data: profiles = [] } = useEnvProfiles();
  if (!loaded) return null;
  const { activeEnv, lostEnv, displayNames } = loaded;
  const profile = loaded.activeProfile ?? 'default';
  return (
    <>
      <ChevronRight size={12} className="shrink-0 text-text-muted" />
      <TitleBarButton
        data-onboarding="env-selector"
        tip="Select an environment"
        shortcut="ToggleEnvSelector"
        icon={<Layers size={14} />}
        isDimmed={!activeEnv && !lostEnv}
        onClick={environmentPicker.open}
      >
        {lostEnv && <span className="text-warning">"{environmentLabel(lostEnv)}" is missing</span>}
        {activeEnv && (displayNames[activeEnv] ?? fileName(activeEnv))}
        {!activeEnv && !lostEnv && 'No environment'}
        {profiles.length > 1 && profile !== 'default' && (
          <span className="text-text-muted"> ({profile})</span>
        )}
      </TitleBarButton>
    </>
  );
}

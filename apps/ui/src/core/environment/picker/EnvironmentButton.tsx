import { ChevronRight, Layers } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { toast } from 'sonner';
import { lateOverlay } from '../../elements/lateOverlay';
import { fileName } from '../../helpers/paths';
import { TitleBarButton } from '../../layout/TitleBarButton';
import { sayLost } from '../clearDeletedEnvironment';
import { useEnvironments, useEnvProfiles } from '../environmentQueries';

export const environmentPicker = lateOverlay(() => import('./EnvironmentPicker'));

export function EnvironmentButton(): ReactNode {
  const { data: loaded } = useEnvironments();
  const { data: profiles = [] } = useEnvProfiles();
  const lostEnv = loaded?.lostEnv;
  useEffect(() => {
    const message = lostEnv && sayLost(lostEnv);
    return () => void (message && toast.dismiss(message));
  }, [lostEnv]);
  if (!loaded) return null;
  const { activeEnv, displayNames } = loaded;
  const profile = loaded.activeProfile ?? 'default';
  return (
    <>
      <ChevronRight size={12} className="shrink-0 text-text-muted" />
      <TitleBarButton
        data-onboarding="env-selector"
        tip="Select an environment"
        shortcut="ToggleEnvSelector"
        icon={<Layers size={14} />}
        isDimmed={!activeEnv}
        onClick={environmentPicker.open}
      >
        {activeEnv ? (displayNames[activeEnv] ?? fileName(activeEnv)) : 'No environment'}
        {profiles.length > 1 && profile !== 'default' && (
          <span className="text-text-muted"> ({profile})</span>
        )}
      </TitleBarButton>
    </>
  );
}

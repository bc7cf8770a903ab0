import { environmentLabel } from '@pelmor/engine';
import { FuzzyPatternMatcher, MatchingMode } from '@pelmor/matching';
import { Ban, Folder, Layers, Pencil, SlidersHorizontal } from 'lucide-react';
import { type ReactNode, useEffect, useMemo } from 'react';
import { create } from 'zustand';
import { cacheKeys } from '../../cache/cacheKeys';
import { refresh } from '../../cache/refresh';
import { shortcutLabel } from '../../commands/keyboardShortcuts';
import { highlightFragments } from '../../elements/highlightFragments';
import { closeOverlay } from '../../elements/lateOverlay';
import { OverlayProblem } from '../../elements/Overlay';
import { Picker, PickerAction, PickerGroup, PickerRow, ToggleHint } from '../../elements/Picker';
import { showFailure } from '../../elements/showFailure';
import { rememberPlace } from '../../focus/rememberPlace';
import { useActiveProject } from '../../project/useAppState';
import { showTab } from '../../tabs/panelTabs';
import { useSetActiveEnvironment, useSetActiveProfile } from '../environmentMutations';
import {
  useEnvironments,
  useEnvProfileFiles,
  useEnvProfiles,
  useNestedEnvSources,
} from '../environmentQueries';
import {
  type Choice,
  environmentChoices,
  nestedChoices,
  nestedSourceKey,
  profileChoices,
  rankGroups,
} from './environmentChoices';

const ICONS = { profile: SlidersHorizontal, nested: Folder, none: Ban, environment: Layers };

/** Kept from one opening to the next. */
const usePickerStore = create(() => ({ text: '', nestedKey: '' }));

function editEnvironments(): void {
  closeOverlay();
  showTab('environmentEditor', 'Environments', rememberPlace()).catch(
    showFailure("Couldn't open the environments"),
  );
}

function useChoose(): (choice: Choice) => void {
  const { mutateAsync: setEnvironment } = useSetActiveEnvironment();
  const { mutateAsync: setProfile } = useSetActiveProfile();
  return ({ kind, key, label, isCurrent }) => {
    if (kind === 'nested') usePickerStore.setState({ nestedKey: isCurrent ? '' : key });
    else if (kind === 'profile') {
      usePickerStore.setState({ nestedKey: '' });
      setProfile(key).catch(showFailure(`Couldn't switch to the profile "${label}"`));
    } else {
      setEnvironment(key).catch(showFailure(`Couldn't switch to the environment "${label}"`));
      closeOverlay();
    }
  };
}

export default function EnvironmentPicker(): ReactNode {
  const { text, nestedKey } = usePickerStore();
  const project = useActiveProject();
  const { data: loaded, error } = useEnvironments();
  const { data: profiles = [] } = useEnvProfiles();
  const { data: profileFiles = {} } = useEnvProfileFiles();
  const { data: sources = [] } = useNestedEnvSources();
  const choose = useChoose();
  useEffect(() => {
    void refresh(
      cacheKeys.environments(),
      cacheKeys.envProfiles(),
      cacheKeys.envProfileFiles(),
      cacheKeys.nestedEnvSources(),
    );
  }, []);

  const matcher = useMemo(
    () => (text ? new FuzzyPatternMatcher(`* ${text}`, MatchingMode.IGNORE_CASE) : null),
    [text],
  );
  const marked = (shown: string) => highlightFragments(shown, matcher?.match(shown) ?? undefined);
  const nested = sources.find((source) => nestedSourceKey(source) === nestedKey);
  const ofProfile = [
    ...profileChoices(profiles, profileFiles, loaded?.activeProfile ?? 'default'),
    ...nestedChoices(sources, nested),
  ];
  const groups = [
    { name: 'Profile', Icon: SlidersHorizontal, choices: ofProfile },
    { name: 'Environment', Icon: Layers, choices: loaded ? environmentChoices(loaded, project, nested) : [] },
  ];
  const { problems = [], lostEnv } = loaded ?? {};
  const messages = (error ? [error] : problems).map(({ message }) => message);
  if (lostEnv) messages.unshift(`"${environmentLabel(lostEnv)}" is missing. Choose another environment.`);

  return (
    <Picker
      icon={<Layers size={14} className="shrink-0" />}
      title="Select Environment"
      subtitle="Choose which environment variables to use"
      placeholder="Search environments..."
      text={text}
      onText={(typed) => usePickerStore.setState({ text: typed })}
      problems={messages.map((message) => <OverlayProblem key={message}>{message}</OverlayProblem>)}
      empty="No environments found"
      footer={
        <>
          <PickerAction icon={<Pencil size={12} />} onClick={editEnvironments}>
            Edit Environments
          </PickerAction>
          <ToggleHint keys={shortcutLabel('ToggleEnvSelector')} />
        </>
      }
      onClose={closeOverlay}
    >
      {rankGroups(groups, matcher).map(({ name, Icon, choices }) => (
        <PickerGroup
          key={name}
          heading={
            ofProfile.length > 0 && (
              <>
                <Icon size={12} /> {name}
              </>
            )
          }
        >
          {choices.map((choice) => {
            const RowIcon = ICONS[choice.kind];
            const id = `${choice.kind}:${choice.key}`;
            return (
              <PickerRow
                key={id}
                value={id}
                icon={<RowIcon size={14} />}
                label={marked(choice.label)}
                hint={choice.hint && marked(choice.hint)}
                isCurrent={choice.isCurrent}
                onSelect={() => choose(choice)}
              />
            );
          })}
        </PickerGroup>
      ))}
    </Picker>
  );
}

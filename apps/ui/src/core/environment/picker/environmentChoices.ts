import type { EnvLoadResult, NestedEnvSource } from '@pelmor/contract';
import type { FuzzyPatternMatcher } from '@pelmor/matching';
import { fileName, relativePath } from '../../helpers/paths';

export type NestedSource = Pick<NestedEnvSource, 'projectPath' | 'relPath' | 'profile'>;

export interface Choice {
  kind: 'profile' | 'nested' | 'none' | 'environment';
  /** The profile's name, the nested source's key or the environment's key. */
  key: string;
  /** What the search looks at. */
  value: string;
  label: string;
  hint?: string;
  isCurrent: boolean;
}

export const nestedSourceKey = ({ projectPath, profile }: NestedSource): string =>
  `${projectPath}::${profile}`;

/** None where there is nothing to choose. */
export function profileChoices(profiles: string[], files: Record<string, string>, active: string): Choice[] {
  if (profiles.length < 2) return [];
  return profiles.map((name) => ({
    kind: 'profile',
    key: name,
    value: `profile:${name}`,
    label: name,
    hint: files[name] === name ? undefined : files[name],
    isCurrent: name === active,
  }));
}

export const nestedChoices = (sources: NestedSource[], selected: NestedSource | undefined): Choice[] =>
  sources.map((source) => ({
    kind: 'nested',
    key: nestedSourceKey(source),
    // Not its whole path: the folders above the project would match nearly every search.
    value: `nested-profile:${source.relPath}:${source.profile}`,
    label: source.profile === 'default' ? source.relPath : `${source.relPath} · ${source.profile}`,
    hint: 'Other project in this workspace',
    isCurrent: source === selected,
  }));

/** "None", then the environments: those of the nested project, while one is selected. */
export function environmentChoices(
  loaded: EnvLoadResult,
  project: string | null,
  nested?: NestedSource,
): Choice[] {
  const {
    order,
    activeEnv,
    lostEnv,
    displayNames,
    sourcePaths = {},
    sourceProfiles = {},
    profileFile,
  } = loaded;
  const keys = order.filter(
    (key) => !nested || (sourcePaths[key] === nested.relPath && sourceProfiles[key] === nested.profile),
  );
  const environments = keys.map((key): Choice => {
    const label = displayNames[key] ?? fileName(key);
    const inProject = relativePath(project, key);
    const location = sourcePaths[key] ?? inProject ?? profileFile ?? key;
    return {
      kind: 'environment',
      key,
      value: [inProject ?? key, displayNames[key]].filter(Boolean).join(' '),
      label,
      hint: location === label ? undefined : location,
      isCurrent: key === activeEnv,
    };
  });
  const none = { key: '', value: 'none clear disable', label: 'None', hint: 'No environment variables' };
  return [{ kind: 'none', ...none, isCurrent: !activeEnv && !lostEnv }, ...environments];
}

/** What matches, best first: the choices of each group, and the groups by their best. Empty groups are left out. */
export function rankGroups<Group extends { choices: Choice[] }>(
  groups: Group[],
  matcher: FuzzyPatternMatcher | null,
): Group[] {
  const scored = (choice: Choice) => {
    if (!matcher) return { choice, score: 1 };
    const fragments = matcher.match(choice.value);
    return fragments ? { choice, score: matcher.matchingDegree(choice.value, false, fragments) } : [];
  };
  return groups
    .map((group) => ({
      group,
      rows: group.choices.flatMap(scored).sort((one, other) => other.score - one.score),
    }))
    .filter(({ rows }) => rows.length > 0)
    .sort((one, other) => (other.rows[0]?.score ?? 0) - (one.rows[0]?.score ?? 0))
    .map(({ group, rows }) => ({ ...group, choices: rows.map(({ choice }) => choice) }));
}

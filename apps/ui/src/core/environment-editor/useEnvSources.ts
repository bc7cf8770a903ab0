import type { EnvFileProblem } from '@pelmor/contract';
import { nestedEnvKey } from '@pelmor/engine';
import { useLayoutEffect, useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useNestedEnvSources, useYamlEnvironments } from '../environment/hooks';
import { buildEnvTreeRows, type EnvRow } from './editorTree';
import { type EnvDraft, receiveTrees, useEnvDrafts, workspaceEnvKey } from './environmentDrafts';

/** One profile of one folder: the project's own, or that of a project inside it. */
export interface EnvSource {
  key: string;
  profile: string;
  /** Absent for the project's own. */
  relPath?: string;
  /** While a file can't be read, nothing of the profile can be edited. */
  problems: EnvFileProblem[];
  draft: EnvDraft;
}

export interface SourceRow extends EnvRow {
  source: EnvSource;
  /** Under which requests choose it and record their captures. */
  envKey: string;
}

/** The trees that the tab shows, kept up with the files. */
export function useEnvSources(project: string, profile: string) {
  const own = useYamlEnvironments(profile);
  const nested = useNestedEnvSources();
  const loaded = useMemo(() => {
    const ofProject = own.data && {
      key: workspaceEnvKey(project, profile),
      profile,
      relPath: undefined,
      trees: own.data,
    };
    const others = (nested.data ?? []).map((trees) => {
      const { projectPath, profile, relPath } = trees;
      return { key: workspaceEnvKey(projectPath, profile), profile, relPath, trees };
    });
    return ofProject ? [ofProject, ...others] : others;
  }, [own.data, nested.data, project, profile]);
  const drafts = useEnvDrafts(useShallow((all) => loaded.map(({ key }) => all[key])));
  const isCurrent = ![own, nested].some(({ isFetching, isStale }) => isFetching || isStale);
  const waiting = drafts.map((draft) => (draft ? Number(Boolean(draft.isEdited)) : '-')).join('');

  // biome-ignore lint/correctness/useExhaustiveDependencies: trees that had to wait for a save are taken over after it
  useLayoutEffect(() => {
    for (const { key, trees } of loaded) {
      const isShown = useEnvDrafts.getState()[key] !== undefined;
      // Half of a profile would look as if the other half had been deleted.
      if (!isShown || (isCurrent && !trees.problems)) receiveTrees(key, trees);
    }
  }, [loaded, isCurrent, waiting]);

  return useMemo(() => {
    const sources = loaded.flatMap(
      ({ key, profile, relPath, trees: { problems = [] } }, index): EnvSource | [] => {
        const draft = drafts[index];
        return draft ? { key, profile, relPath, problems, draft } : [];
      },
    );
    const rows = sources.flatMap((source) =>
      buildEnvTreeRows(source.draft.tree).map((row): SourceRow => {
        const { relPath, profile } = source;
        return {
          ...row,
          source,
          envKey: relPath === undefined ? row.path : nestedEnvKey(relPath, profile, row.path),
        };
      }),
    );
    return {
      sources,
      rows,
      own: sources.find(({ relPath }) => relPath === undefined),
      isCurrent,
      error: own.error,
    };
  }, [loaded, drafts, isCurrent, own.error]);
}

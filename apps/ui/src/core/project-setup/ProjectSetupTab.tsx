/*
 * Shows the specs and environment templates found in the active project as cards, and brings in
 * the chosen ones. A query loads the candidates, a hook derives which paths are chosen, and the
 * selection filtered from them feeds both the button's label and the mutation. Files that couldn't
 * be read are listed with their reason instead of failing the whole screen. Starting empty just
 * closes the tab.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { LoaderCircle } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { cacheKeys } from '../cache/cacheKeys';
import { Button } from '../elements/Button';
import { fileName, relativePath } from '../helpers/paths';
import { useActiveProject } from '../project/useAppState';
import { closeTab } from '../tabs/panelTabs';
import type { TabScreenProps } from '../tabs/tabTypes';
import { applyLabel, applyProjectSetup, type Candidates, loadProjectSetupCandidates } from './projectSetup';
import { SpecCard, TemplateCard } from './setupCards';

const Problem = ({ children }: { children: ReactNode }): ReactNode => (
  <p role="alert" className="wrap-anywhere text-error select-text">
    {children}
  </p>
);

/** The cache gives the same record again for the same candidates, so only a change of them drops the user's choice. */
function useChosenPaths(candidates?: Candidates) {
  // The choice remembers the candidates it was made for, so an outdated one is ignored while
  // rendering and no effect has to reset it.
  const [choice, setChoice] = useState<{ of?: Candidates; paths: (string | undefined)[] }>({ paths: [] });
  // Until the user toggles something, the first spec and the first template are chosen. A kind
  // without candidates leaves an undefined entry, which matches no path.
  const paths =
    choice.of === candidates ? choice.paths : [candidates?.specs[0]?.path, candidates?.envs[0]?.path];
  // Toggling starts from the derived paths, so the first click keeps the other defaults. With
  // specs a and b and template e, the default is a and e; toggling b gives a, e and b, while
  // toggling a leaves only e.
  return {
    isChosen: ({ path }: { path: string }) => paths.includes(path),
    toggle: (path: string) =>
      setChoice({
        of: candidates,
        paths: paths.includes(path) ? paths.filter((other) => other !== path) : [...paths, path],
      }),
  };
}

/** Offers what a folder without documents can begin with. */
export default function ProjectSetupTab({ tab }: TabScreenProps): ReactNode {
  const project = useActiveProject();
  const { data, error, isLoading } = useQuery({
    queryKey: cacheKeys.projectSetup(project),
    // The empty text only satisfies the type: the query doesn't start by itself while there is no
    // project.
    queryFn: () => loadProjectSetupCandidates(project ?? ''),
    enabled: project !== null,
    refetchInterval: false,
  });
  const { specs = [], envs = [], unreadable = [] } = data ?? {};
  const { isChosen, toggle } = useChosenPaths(data);
  // Filtering the lists keeps the order in which the candidates were found, whatever the order of
  // the clicks.
  const selection = { specs: specs.filter(isChosen), envs: envs.filter(isChosen) };
  // The mutation takes the selection of the latest render, and the tab's id goes along with it.
  // The button is disabled while it runs, so a second click can't apply the same files twice.
  const apply = useMutation({ mutationFn: () => applyProjectSetup(tab.id, selection) });
  const folder = project ? fileName(project) : 'this project';
  // A path that can't be expressed relative to the project is shown in full.
  const nameOf = (path: string) => relativePath(project, path) ?? path;
  const cardOf = ({ path }: { path: string }) => ({
    name: nameOf(path),
    isChosen: isChosen({ path }),
    // The card gets its path bound in, so that it can toggle itself without knowing how the choice
    // is kept.
    toggle: () => toggle(path),
  });
  return (
    <div className="h-full overflow-y-auto bg-editor">
      <div className="mx-auto flex max-w-2xl flex-col gap-3 px-6 py-8">
        <h1 className="text-2xl font-semibold">This repo has an API. Want requests for it?</h1>
        <p className="mb-2 text-text-muted">
          {folder} has {!data?.hasDocuments && 'no .pelm files yet, but it has '}the files below. Pick what to
          bring in. Environment variables go to .pelmor/, so you can review them in the Git diff before
          committing.
        </p>
        {isLoading && (
          <p className="flex items-center gap-2 text-text-muted">
            <LoaderCircle size={14} className="animate-spin" /> Looking through {folder}…
          </p>
        )}
        {specs.map((spec) => (
          <SpecCard key={spec.path} spec={spec} {...cardOf(spec)} />
        ))}
        {envs.map((template) => (
          <TemplateCard key={template.path} template={template} {...cardOf(template)} />
        ))}
        {unreadable.map(({ path, reason }) => (
          <Problem key={path}>
            {nameOf(path)} could not be read: {reason}
          </Problem>
        ))}
        {error && (
          <Problem>
            {folder} could not be looked through: {error.message}
          </Problem>
        )}
        {data && specs.length + envs.length + unreadable.length === 0 && (
          <p>No OpenAPI specs or .env templates found. Start empty and add requests with /request.</p>
        )}
        <div className="mt-2 flex flex-wrap gap-2">
          <Button
            look="primary"
            disabled={apply.isPending || selection.specs.length + selection.envs.length === 0}
            onClick={() => apply.mutate()}
          >
            {apply.isPending && <LoaderCircle size={13} className="animate-spin" />}
            {applyLabel(selection)}
          </Button>
          <Button onClick={() => void closeTab({ panelId: 'main', tabId: tab.id })}>Start empty</Button>
        </div>
        <p className="text-sm text-text-muted">
          Run this again from the command palette: “Set up project from existing files”.
        </p>
      </div>
    </div>
  );
}

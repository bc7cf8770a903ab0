/*
 * Finds what a project can be set up from and carries out what was chosen of it. Loading scans the
 * folder, reads the specs and dotenv files, and keeps failed reads apart with their reasons. The
 * choice comes back as a `Selection`, which `applyLabel` puts into words and `applyProjectSetup`
 * writes and opens.
 */
import { messageOf } from '@pelmor/contract';
import { toast } from 'sonner';
import { bridge } from '../bridge';
import { rememberPlace } from '../focus/rememberPlace';
import { writeImportedVariables } from '../import/writeImportedVariables';
import { openFileWhereItLies } from '../tabs/openFileInMainTab';
import { closeTab } from '../tabs/panelTabs';
import { type EnvTemplate, parseDotEnvFile } from './parseDotEnvFile';
import type { SpecSummary } from './summarizeOpenApiSpec';
import { summarizeSpecs } from './summarizeSpecs';

export interface Selection {
  specs: SpecSummary[];
  envs: EnvTemplate[];
}

export interface Candidates extends Selection {
  hasDocuments: boolean;
  unreadable: { path: string; reason: string }[];
}

export async function loadProjectSetupCandidates(project: string): Promise<Candidates> {
  const scan = await bridge.files.scanProjectSetup(project);
  const unreadable: Candidates['unreadable'] = [];
  async function readAll<Read>(
    paths: string[],
    parse: (path: string, text: string) => Read,
  ): Promise<Read[]> {
    // Settled rather than `all`, so that one unreadable file doesn't cost the others. The results
    // keep the order of `paths`, which lets the index find the path again.
    const texts = await Promise.allSettled(paths.map((path) => bridge.files.read(path)));
    const read: Read[] = [];
    for (const [index, text] of texts.entries()) {
      const path = paths[index] ?? '';
      if (text.status === 'fulfilled') read.push(parse(path, text.value ?? ''));
      else unreadable.push({ path, reason: messageOf(text.reason) });
    }
    return read;
  }
  const specs = await summarizeSpecs(await readAll(scan.specs, (path, text) => ({ path, text })));
  const envs = await readAll(scan.envFiles, parseDotEnvFile);
  const hasDocuments = scan.pelmCount > 0;
  // A dotenv file without any assignment offers nothing to choose, so it is dropped, but it
  // doesn't count as unreadable.
  return { hasDocuments, specs, envs: envs.filter(({ vars }) => vars.length > 0), unreadable };
}

/**
 * Two specs and a template give `Add environment variables and open 2 specs`; one spec alone gives
 * `Open the spec`.
 */
export function applyLabel({ specs, envs }: Selection): string {
  const opened = specs.length > 1 ? `${specs.length} specs` : 'the spec';
  if (envs.length > 0) return `Add environment variables${specs.length > 0 ? ` and open ${opened}` : ''}`;
  return specs.length > 0 ? `Open ${opened}` : 'Nothing selected';
}

/** A template's secret values are never copied: the user fills them in. */
function variablesOf(envs: EnvTemplate[]) {
  // When templates share a key, the last one wins. A key can't land in both groups, since its name
  // alone decides whether it is secret.
  const vars = envs.flatMap((template) => template.vars);
  return {
    isTemplate: true,
    publicVars: Object.fromEntries(
      vars.filter(({ secret }) => !secret).map(({ key, value }) => [key, value]),
    ),
    privateVars: Object.fromEntries(vars.filter(({ secret }) => secret).map(({ key }) => [key, ''])),
  };
}

export async function applyProjectSetup(tabId: string, { specs, envs }: Selection): Promise<void> {
  // Taken before the first `await`, so that it is the place at the time of the call and not one
  // the user moves to meanwhile.
  const place = rememberPlace();
  try {
    if (envs.length > 0) await writeImportedVariables(() => variablesOf(envs));
    for (const { path } of specs) await openFileWhereItLies(path, place);
    // Reached only when all steps before it succeeded. After a failure the setup tab stays open
    // and a toast tells the reason.
    await closeTab({ panelId: 'main', tabId });
    const sentences = [
      envs.length > 0 && 'Variables added to .pelmor/env-public.yaml and env-private.yaml.',
      specs.length > 0 && 'Use the Import button on the spec to generate .pelm requests.',
    ];
    toast.success('Project set up', { description: sentences.filter(Boolean).join(' ') });
  } catch (failure) {
    toast.error(messageOf(failure) || 'Setup failed');
  }
}

import { resolve } from 'node:path';
import {
  pathInside,
  realTarget,
  requireRegularFile,
  resolveDotenvChain,
  resolveProfileEnvironment,
} from '@pelmor/engine/node';
import type { ActivePlugins } from './ActivePlugins';

/** What `select_environment` has chosen; its files are read for each request, as in the window. */
export interface Selection {
  /** None until the first choice. */
  profile?: string;
  environment?: string;
  /** What its requests have captured: the token of one environment may not reach another's server. */
  runtimeVars: Record<string, unknown>;
}

/** What the tools share for as long as the server runs. */
export interface McpSession {
  /** The project's real path. */
  root: string;
  plugins: ActivePlugins;
  selected: Selection;
  /** All that were chosen so far, as the agent may come back to one. */
  selections: Selection[];
  /** The credentials seen so far, to keep them out of recorded responses. */
  secrets: Set<string>;
  /** What plugins have failed in outside of a request, until the next result tells it. */
  failuresOfPlugins: string[];
}

/** The variables that the window would send a document with, had it the same environment. */
export async function readVariables(
  { root }: McpSession,
  { profile, environment }: Omit<Selection, 'runtimeVars'>,
  documentPath: string,
) {
  const { variables, privateNames } =
    profile === undefined
      ? { variables: {}, privateNames: [] }
      : await resolveProfileEnvironment(root, profile, environment);
  return { variables: await resolveDotenvChain(root, documentPath, variables, console.warn), privateNames };
}

/** The real path of a file that the agent names. Links are followed first, since they may lead anywhere. */
export async function resolveInsideProject({ root }: McpSession, path: string): Promise<string> {
  const real = realTarget(resolve(root, path));
  if (pathInside(root, real) === undefined)
    throw new Error(`"${path}" resolves outside the project root (${root})`);
  await requireRegularFile(real);
  return real;
}

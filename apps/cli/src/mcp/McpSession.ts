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
}

/** What the tools share for as long as the server runs. */
export interface McpSession {
  /** The project's real path. */
  root: string;
  plugins: ActivePlugins;
  /** Agents call tools at the same time: a request waits for the choice that was called before it. */
  selected: Promise<Selection>;
  /** What requests have captured, by their environment: the token of one may not reach another's server. */
  captured: Map<string, Record<string, unknown>>;
  /** The credentials seen so far, to keep them out of recorded responses. */
  secrets: Set<string>;
  /** What plugins have failed in outside of a request, until the next result tells it. */
  failuresOfPlugins: string[];
}

/** An `envFile` may take the place of an environment. */
export function capturedIn(
  { captured }: McpSession,
  { profile, environment }: Selection,
  envFile?: string,
): Record<string, unknown> {
  const key = JSON.stringify([profile, environment, envFile]);
  const values = captured.get(key) ?? {};
  captured.set(key, values);
  return values;
}

/** The variables that the window would send a document with, had it the same environment. */
export async function readVariables(
  { root }: McpSession,
  { profile, environment }: Selection,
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

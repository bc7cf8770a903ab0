import { resolve } from 'node:path';
import { pathInside, realTarget, requireRegularFile } from '@pelmor/engine/node';
import type { ActivePlugins } from './ActivePlugins';

/** What the tools share for as long as the server runs. */
export interface McpSession {
  /** The project's real path. */
  root: string;
  plugins: ActivePlugins;
  /** The variables of the selected environment. */
  vars: Record<string, string>;
  /** Those of them that come from the private file. */
  privateNames: string[];
  /** What requests have captured. */
  runtimeVars: Record<string, unknown>;
  /** The credentials seen so far, to keep them out of recorded responses. */
  secrets: Set<string>;
}

/** The real path of a file that the agent names. Links are followed first, since they may lead anywhere. */
export async function resolveInsideProject({ root }: McpSession, path: string): Promise<string> {
  const real = realTarget(resolve(root, path));
  if (pathInside(root, real) === undefined)
    throw new Error(`"${path}" resolves outside the project root (${root})`);
  await requireRegularFile(real);
  return real;
}

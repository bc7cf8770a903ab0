import { appendFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { EnvAddition } from '@pelmor/contract';
import { getRequestEnvironment, refuseLinkOut } from '@pelmor/engine/node';
import { gitUnasked } from '../git/gitUnasked';
import { GitError } from '../git/runGit';

const wouldBeCommitted = (path: string): Promise<boolean> =>
  gitUnasked(dirname(path), ['check-ignore', '-q', '--', basename(path)], { pathPatterns: true }).then(
    () => false,
    (failure) => failure instanceof GitError && failure.exitCode === 1,
  );

/** Where a name has several lines, the last one counts. */
export async function addToDotenv(
  root: string,
  path: string,
  { publicVars, privateVars, isTemplate }: EnvAddition,
): Promise<void> {
  const { variables } = await getRequestEnvironment(root, null, { activeEnv: path });
  const added = Object.entries({ ...publicVars, ...privateVars }).filter(([name, value]) =>
    isTemplate ? !variables[name] : variables[name] !== value,
  );
  if (added.some(([, value]) => /[\r\n]/.test(value)))
    throw new Error(`${basename(path)} can't hold a value of several lines.`);
  if (Object.keys(privateVars).length > 0 && (await wouldBeCommitted(path)))
    throw new Error(`Git doesn't ignore ${basename(path)}, so no secret was written there.`);
  await refuseLinkOut(root, path);
  const lines = added.map(([name, value]) => `${name}='${value}'`);
  await appendFile(path, ['', ...lines, ''].join('\n'));
}

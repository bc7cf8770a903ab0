import { basename, dirname } from 'node:path';
import type { EnvAddition } from '@pelmor/contract';
import { changeFile, getRequestEnvironment, parseDotenv, withLines } from '@pelmor/engine/node';
import { gitUnasked } from '../git/gitUnasked';
import { GitError } from '../git/runGit';

/** Also of a file that is ignored, but tracked since before. Outside a repository, git gives another exit code. */
const isCommitted = (path: string): Promise<boolean> =>
  gitUnasked(dirname(path), ['check-ignore', '-q', '--', basename(path)], { pathPatterns: true }).then(
    () => false,
    (failure) => {
      if (failure instanceof GitError) return failure.exitCode === 1;
      throw failure;
    },
  );

/** Where a name has several lines, the last one counts. */
export async function addToDotenv(
  root: string,
  path: string,
  { publicVars, privateVars }: EnvAddition,
): Promise<void> {
  const file = basename(path);
  const { variables } = await getRequestEnvironment(root, null, { activeEnv: path });
  const added = Object.entries({ ...publicVars, ...privateVars }).filter(
    ([name, value]) => variables[name] !== value,
  );
  if (added.length === 0) return;
  if (added.some(([name]) => privateVars[name]) && (await isCommitted(path)))
    throw new Error(
      `${file} goes into commits, so no secret was written there. Choose another environment, or take the file out of git.`,
    );
  const lines = added.map(([name, value]) => `${name}='${value}'`);
  await changeFile(
    path,
    (text) => {
      const changed = withLines(text ?? '', lines);
      const read = parseDotenv(changed);
      const [lost] = added.find(([name, value]) => read[name] !== value) ?? [];
      if (lost === undefined) return changed;
      throw new Error(`"${lost}" doesn't fit into one line of ${file}. Choose another environment.`);
    },
    { project: root },
  );
}

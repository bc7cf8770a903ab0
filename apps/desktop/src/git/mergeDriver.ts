import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readFileBytes } from '@pelmor/engine/node';
import { appLogger } from '../log/appLogger';
import { shell } from '../shell';
import { refusePipes, settingsForRun } from './gitUnasked';
import { git } from './runGit';
import { quoted, withHelperFolder } from './withHelperFolder';

/**
 * Gets the files of the ancestor, the current and the incoming version, the size of conflict markers, git's names for the
 * three versions, and "ancestor" where the result is one. It belongs into the second file. Where the program can't merge by
 * blocks, git merges lines.
 */
const driverScript = (folder: string, program: string): string => `
# Git names the versions only since 2.44.
if [ "$6" = %X ]; then
  current=HEAD
  incoming=$(env | sed -n 's/^GITHEAD_[^=]*=//p')
  picked=$(git rev-parse --git-path rebase-merge/done)
  if [ -z "$incoming" ] && [ -f "$picked" ]; then
    incoming=$(git log -1 --format='%h (%s)' "$(awk 'END { print $2 }' "$picked")")
  elif [ -z "$incoming$GIT_REFLOG_ACTION" ]; then
    current='Updated upstream' incoming='Stashed changes'
  fi
  set -- "$1" "$2" "$3" "$4" ancestor "$current" "$incoming" "$8"
fi
${quoted(process.execPath)} ${quoted(program)} "$1" "$2" "$3" "$6" "$7" "$8" 2>> ${quoted(join(folder, 'errors'))}
case $? in
  10) exit 0 ;;
  11) exit 1 ;;
esac
git merge-file -q --marker-size="$4" -L "$6" -L "$5" -L "$7" "$2" "$1" "$3"
`;

/** The user's own rules for all repositories. */
async function readGlobalAttributes(repository: string): Promise<string> {
  const { XDG_CONFIG_HOME, HOME = shell.app.paths.home } = process.env;
  const configured = await git(repository, ['config', '--type=path', 'core.attributesFile']).catch(() => '');
  const path =
    configured.replace(/\n$/, '') || join(XDG_CONFIG_HOME || join(HOME, '.config'), 'git/attributes');
  return readFileBytes(path).then(
    (bytes) => bytes.toString('latin1'),
    () => '',
  );
}

/**
 * For runs of git that may merge documents: a merge driver for what both sides have changed. Nothing is
 * written to the repository or to the user's configuration, and their own rules for documents go first.
 */
export const withMergeDriver = <Result>(
  repository: string,
  run: (env: NodeJS.ProcessEnv) => Promise<Result>,
): Promise<Result> =>
  withHelperFolder(async (folder) => {
    await refusePipes(repository);
    const [script, attributes] = [join(folder, 'merge.sh'), join(folder, 'attributes')];
    const program = join(shell.app.paths.resources, 'dist/mergeProgram.cjs');
    await writeFile(script, driverScript(folder, program));
    await writeFile(attributes, `*.pelm merge=pelmor\n${await readGlobalAttributes(repository)}`, 'latin1');
    const command = (result: string) =>
      `set -- %O %A %B %L %S %X %Y ${result}; . ${quoted(script).replaceAll('%', '%%')}`;
    const settings = new Map([
      ['core.attributesFile', attributes],
      ['merge.pelmor.driver', command('')],
      // After merges in both directions, git merges their ancestors first.
      ['merge.pelmor.recursive', 'pelmor-ancestor'],
      ['merge.pelmor-ancestor.driver', command('ancestor')],
    ]);
    return run(settingsForRun(settings)).finally(async () => {
      const errors = await readFile(join(folder, 'errors'), 'utf8').catch(() => '');
      if (errors) appLogger.warn('git', 'From the merge of documents', errors);
    });
  });

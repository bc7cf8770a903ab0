import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { appLogger } from '../log/appLogger';
import { shell } from '../shell';
import { settingsForRun } from './gitUnasked';
import { git } from './runGit';
import { quoted, withHelperFolder } from './withHelperFolder';

/**
 * For awk, which gets the merged text, the ancestor, and both sides twice. Of the lines that a side has once, it looks for
 * those that came back after the other side had removed them, stand twice, have changed places, or were added to what is
 * gone: there, git may have taken lines of one block for those of another.
 */
const IS_IN_ORDER = `
FNR == 1 { file++; last = gone = 0 }
file < 5 { count[file, $0]++; if (file == 1) place[$0] = FNR; next }
count[file - 2, $0] > 1 { next }
!count[1, $0] { gone = 1; next }
{
  old = count[2, $0]; others = count[9 - file, $0]
  if (old && !others || gone && !old) exit 1
  gone = 0
  if (count[1, $0] == 1) { if (place[$0] < last) exit 1; last = place[$0] }
  else if (others == 1) exit 1
}
`;

/**
 * Gets the files of the ancestor, the current and the incoming version, the size of conflict markers, and git's names for
 * the three versions. Until the end, git's file holds the current version: should anything fail, that is a conflict.
 */
const driverScript = (folder: string, checker: string): string => `
merged=${quoted(join(folder, 'merged'))}
merge() {
  git merge-file -p -q --marker-size="$4" -L "$6" -L "$5" -L "$7" "$2" "$1" "$3" > "$merged"
  conflicts=$?
}
merge "$@"
if [ $conflicts = 0 ] && awk ${quoted(IS_IN_ORDER)} "$merged" "$1" "$2" "$3" "$2" "$3"; then
  exec cat "$merged" > "$2"
fi
[ $conflicts -lt 128 ] || exit 1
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
  set -- "$1" "$2" "$3" "$4" ancestor "$current" "$incoming"
  merge "$@"
fi
${quoted(process.execPath)} ${quoted(checker)} "$1" "$2" "$3" "$merged" "$6" "$7" 2>> ${quoted(join(folder, 'errors'))}
case $? in
  10) conflicts=0 merged=$merged.checked ;;
  11) conflicts=1 merged=$merged.checked ;;
esac
cat "$merged" > "$2" && [ $conflicts = 0 ]
`;

/** The user's own rules for all repositories. */
async function readGlobalAttributes(repository: string): Promise<string> {
  const { XDG_CONFIG_HOME, HOME = shell.app.paths.home } = process.env;
  const configured = await git(repository, ['config', '--type=path', 'core.attributesFile']).catch(() => '');
  const path =
    configured.replace(/\n$/, '') || join(XDG_CONFIG_HOME || join(HOME, '.config'), 'git/attributes');
  return readFile(path, 'latin1').catch(() => '');
}

/**
 * For runs of git that may merge documents: a merge driver that corrects what git makes of moved sections. Nothing is
 * written to the repository or to the user's configuration, and their own rules for documents go first.
 */
export const withMergeDriver = <Result>(
  repository: string,
  run: (env: NodeJS.ProcessEnv) => Promise<Result>,
): Promise<Result> =>
  withHelperFolder(async (folder) => {
    const [script, attributes] = [join(folder, 'merge.sh'), join(folder, 'attributes')];
    const checker = join(shell.app.paths.resources, 'dist/mergeChecker.cjs');
    await writeFile(script, driverScript(folder, checker));
    await writeFile(attributes, `*.pelm merge=pelmor\n${await readGlobalAttributes(repository)}`, 'latin1');
    // In the shell that git starts: each process counts where fifty documents are merged.
    const command = `set -- %O %A %B %L %S %X %Y; . ${quoted(script).replaceAll('%', '%%')}`;
    const settings = new Map([
      ['core.attributesFile', attributes],
      ['merge.pelmor.driver', command],
      // An ancestor that git merges for itself has no reader.
      ['merge.pelmor.recursive', 'text'],
    ]);
    return run(settingsForRun(settings)).finally(async () => {
      const errors = await readFile(join(folder, 'errors'), 'utf8').catch(() => '');
      if (errors) appLogger.warn('git', 'From the check of merged documents', errors);
    });
  });

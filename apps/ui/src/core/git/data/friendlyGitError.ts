/*
 * Turns what git or the core reports into a short text for the user. gitErrorText unwraps the
 * error, and friendlyGitError takes the first rule that matches the whole text. Without a match
 * simplifyGitError picks one telling line, and a fixed sentence steps in when nothing is left. A
 * rule holds either a fixed text or a function that fills in a reason, a branch or a command from
 * the output. The patterns match git's English wording, so output in another language mostly ends
 * in the fallback. attemptGit runs an action and shows its failure as a toast worded this way.
 */
import { shorten } from '@pelmor/engine';
import { toast } from 'sonner';

/**
 * Takes off the wrapper Electron puts around an error from the main process, along with the
 * error's class: "Error invoking remote method 'git:pull': GitError: x" becomes "x". With the
 * wrapper left on, the rule anchored at "Couldn't stage" would not match.
 */
const IPC_ERROR_PREFIX = /^Error invoking remote method '[^']+':\s*(?:[A-Za-z]*Error:\s*)?/;
/**
 * Progress counts, rulers, and lines that start with a link or an invitation to open a merge
 * request don't explain a failure. The pattern is anchored, so a reason with a link further on is
 * kept.
 */
const REMOTE_NOISE_PATTERN =
  /^(Enumerating|Counting|Compressing|Total|Resolving|Delta|Writing|Processing|To create a (merge|pull) request|https?:\/\/|=+$|-+$)/i;
/**
 * The plus takes off stacked labels in one go: "error: GH006: Protected branch update failed"
 * keeps just "Protected branch update failed".
 */
const REMOTE_LABELS = /^((GitLab|GitHub|Bitbucket|Gitea|error|GH\d+):\s*)+/i;
const FAILURE_LABEL = /^(fatal|error):\s*/i;
const GIT_ERROR_MAX_LENGTH = 200;

/**
 * Git redraws its progress with a bare carriage return, so that splits too. A CRLF leaves an empty
 * line in between, which both callers filter out.
 */
const linesOf = (text: string): string[] => text.split(/[\r\n]/).map((line) => line.trim());

/** What the server itself said. */
function extractRemoteMessage(text: string): string | null {
  // Noise goes before the labels are cut, and a line that was nothing but a label is dropped
  // afterwards. At most two lines are kept: "one", "two!" and "three" give "one two!".
  const message = linesOf(text)
    .filter((line) => line.startsWith('remote:'))
    .map((line) => line.slice('remote:'.length).trim())
    .filter((line) => line && !REMOTE_NOISE_PATTERN.test(line))
    .map((line) => line.replace(REMOTE_LABELS, ''))
    .filter(Boolean)
    .slice(0, 2)
    .join(' ');
  if (!message) return null;
  // Ends as a sentence, because the rules put their advice right behind it: "no tabs" becomes "no
  // tabs." before "Fix what it reports".
  return /[.!?]$/.test(message) ? message : `${message}.`;
}

/** The most telling line of git's output. */
function simplifyGitError(text: string): string {
  // The lines are already trimmed, so the ref lines of a push, which git indents before the "!",
  // are dropped as well. Lines from the server are left to extractRemoteMessage.
  const kept = linesOf(text).filter(
    (line) => line && !/^(hint:|warning:|remote:|To |From |Cloning into|!\s)/.test(line),
  );
  const failure = kept.find((line) => FAILURE_LABEL.test(line));
  // "failed to push some refs" says no more than that the push failed, so the server's words go
  // first and this line serves when there are none.
  const telling = failure?.includes('failed to push some refs') ? undefined : failure;
  // From best to worst: a telling fatal or error line, the server's message, the bare push
  // failure, the last line kept, and the whole text when everything was filtered out, as with
  // "hint: only". Empty text stays empty, and friendlyCloneError then puts in its fixed sentence.
  const line = telling ?? extractRemoteMessage(text) ?? failure ?? kept.at(-1) ?? text.trim();
  // A file's name keeps its case.
  const sentence = line.replace(FAILURE_LABEL, '').replace(/^.(?!\S*\.\w)/, (first) => first.toUpperCase());
  // Cuts to 199 characters before adding the ellipsis, so the result is never longer than 200.
  return sentence.length > GIT_ERROR_MAX_LENGTH
    ? `${sentence.slice(0, GIT_ERROR_MAX_LENGTH - 1).trimEnd()}…`
    : sentence;
}

/**
 * Also the test of a rule below, so a change here alters which failures get that rule's advice.
 */
export const UNTRACKED_IN_THE_WAY = /untracked working tree files would be (overwritten|removed)/;

/**
 * Shared by two rules: git's own refusal of a push that is behind, and the server's when the
 * branch moved during the push.
 */
const PULL_FIRST = "The remote has commits you don't have yet. Pull first, then push again.";

/** The first that matches wins. */
const GIT_ERROR_RULES: [RegExp, string | ((text: string) => string)][] = [
  // The core has named the paths and reasons, and one of them may be called "401.pelm".
  [/^Couldn't (stage|discard) "/, (text) => text],
  [
    /protected branch|GH006/i,
    (text) =>
      `${extractRemoteMessage(text) ?? 'This branch is protected on the remote.'} Push your commits to a new branch and open a merge/pull request, or ask a maintainer for push access.`,
  ],
  // Somebody else's push came between git's look at the branch and the end of this one.
  [
    /remote: error: cannot lock ref 'refs\/heads\/.*(but expected|reference already exists)|\[remote rejected].*\((incorrect old value|reference already exists)/,
    PULL_FIRST,
  ],
  [
    /\[remote rejected]|pre-receive hook declined/,
    (text) => {
      // Null when the server gave no reason; the sentence then ends after "push" instead of going
      // on with a colon.
      const reason = extractRemoteMessage(text);
      return `The server rejected the push${reason ? `: ${reason}` : '.'} Fix what it reports, or ask a repository maintainer about its push rules.`;
    },
  ],
  [
    /index\.lock/,
    'Another git process is using this repository. Wait for it to finish — if nothing else is running, delete .git/index.lock and try again.',
  ],
  [
    /Please tell me who you are|unable to auto-detect email address|empty ident name/,
    `Git doesn't know who you are yet. Run git config --global user.name "Your Name" and git config --global user.email "you@example.com", then try again.`,
  ],
  [/\[rejected].*\((fetch first|non-fast-forward)\)|Updates were rejected because/, PULL_FIRST],
  [
    /Need to specify how to reconcile divergent branches|have diverged/,
    'Your branch and the remote have both changed. Choose how pulls combine them — run git config pull.rebase false (merge) or true (rebase) — then pull again.',
  ],
  [
    /Not possible to fast-forward/,
    'Your branch and the remote have both changed, and git is set to fast-forward only. Run git config pull.rebase true, then pull again.',
  ],
  [
    /refusing to merge unrelated histories/,
    (text) =>
      `The remote was started on its own and shares no commit with your branch. To join them, run git pull --no-rebase --allow-unrelated-histories origin ${/branch +(\S+) +-> FETCH_HEAD/.exec(text)?.[1] ?? ''} once in a terminal.`,
  ],
  [
    /couldn't find remote ref/,
    "This branch isn't on the remote yet, so there is nothing to pull. Push it first to publish it.",
  ],
  [
    /but no such ref was fetched/,
    (text) =>
      `The remote has no branch "${/the ref '(?:refs\/heads\/)?(.+)'/.exec(text)?.[1]}": it was deleted there, or never pushed. Push to publish it, or switch to another branch.`,
  ],
  [
    /dubious ownership/,
    (text) =>
      `Git leaves this repository alone because its folder belongs to another user. If you trust it, run ${/git config .*/.exec(text)?.[0]}, then try again.`,
  ],
  // Before the next: git ends this one with "by merge" too, and stashing leaves untracked files where they are.
  [
    UNTRACKED_IN_THE_WAY,
    'Untracked files in your project would be overwritten. Move, delete or commit them first, then try again.',
  ],
  [
    /would be overwritten by (merge|checkout)|Your local changes to the following files would be overwritten|Please commit your changes or stash them/,
    'You have uncommitted changes that would be overwritten. Commit or stash them first, then try again.',
  ],
  [
    /CONFLICT \(|Automatic merge failed|fix conflicts|unmerged files|you need to resolve your current index first/,
    'There are merge conflicts. Resolve them in the Source Control panel, stage the files, then commit.',
  ],
  [
    /Permission denied \(publickey|Host key verification failed/,
    'SSH authentication with the remote failed. Make sure your SSH key is loaded (ssh-add) and registered with your git host.',
  ],
  [
    /Authentication failed|could not read (Username|Password)|terminal prompts disabled|Invalid username or (password|token)|(error:|HTTP) 40[13]\b/,
    "The remote rejected your credentials. Sign in once from a terminal (git pull) so they're saved to your system credential manager, or switch the remote to SSH.",
  ],
  [
    /Repository not found|does not appear to be a git repository|repository '[^']*' not found/,
    "The remote repository wasn't found. Check the remote URL and that your account has access to it.",
  ],
  [
    /Could not resolve host|Failed to connect|Connection timed out|Connection refused|Network is unreachable|Could not read from remote repository/,
    "Couldn't reach the git server. Check your internet connection and the remote URL.",
  ],
  [
    /SSL certificate problem|server certificate verification failed/,
    "The server's SSL certificate couldn't be verified. If you're behind a corporate proxy, configure git's http.sslCAInfo.",
  ],
  [
    /cannot lock ref 'HEAD'.* but expected/,
    'The branch has got another commit meanwhile, such as one that was pulled. Try again.',
  ],
  [
    /No remote configured|No configured push destination|'origin' does not appear/,
    'This repository has no remote yet. Add a remote URL before pushing or pulling.',
  ],
  [
    /has no upstream branch|no tracking information/,
    "This branch isn't linked to a remote branch yet. Push it first to publish it.",
  ],
  [/src refspec .* does not match any/, "There's nothing to push yet. Make a commit first."],
  [/detached HEAD/, "You're not on a branch (detached HEAD). Switch to or create a branch first."],
  [
    /ambiguous argument 'HEAD~1'|unknown revision.*HEAD~1/,
    "There's no earlier commit to undo to — this is the first commit in the repository.",
  ],
  [/No local changes to save/, 'There are no changes to stash.'],
  [
    /nothing to commit|no changes added to commit/,
    "There's nothing staged to commit. Stage some changes first.",
  ],
  [
    /is not a valid branch name/,
    "That isn't a valid branch name. Avoid spaces and special characters such as ~ ^ : ? * [ \\.",
  ],
  [
    /a branch named '[^']+' already exists/i,
    'A branch with that name already exists. Pick a different name.',
  ],
  [
    /pathspec .* did not match any/,
    "The file no longer exists or isn't tracked by git. Refresh and try again.",
  ],
  [
    /Not a git repository/i,
    "This folder isn't a git repository. Initialize one from the Source Control panel first.",
  ],
  [/No active project selected/, 'No project is open. Open a project folder first.'],
];

/**
 * Accepts whatever was thrown: an Error gives its message, a string gives itself, and null or
 * undefined give an empty text.
 */
export const gitErrorText = (error: unknown): string =>
  String((error as Error | null)?.message ?? error ?? '').replace(IPC_ERROR_PREFIX, '');

/** Without the rules: the core has worded the failures of a clone itself. */
export const friendlyCloneError = (error: unknown): string =>
  simplifyGitError(gitErrorText(error)) || 'Something went wrong. Please try again.';

/** One sentence that says what to do, for the rejection of any git channel. */
export function friendlyGitError(error: unknown): string {
  const text = gitErrorText(error);
  // The order decides when several rules match. A refusal for a protected branch can also contain
  // "[remote rejected]", so its rule has to stand above the general one, as does the rule for a
  // branch that moved. The patterns carry no g flag; with it, test would remember its position and
  // could miss a match on a later call.
  const message = GIT_ERROR_RULES.find(([test]) => test.test(text))?.[1];
  // Messages built by a function carry text from the output, whose length is open, so they go
  // through shorten. Without a rule the original error is passed on, since friendlyCloneError
  // unwraps it itself.
  return typeof message === 'function' ? shorten(message(text)) : (message ?? friendlyCloneError(error));
}

/** Runs a git action; its failure becomes one toast with this title. */
export async function attemptGit(failureTitle: string, action: () => Promise<unknown>): Promise<void> {
  // The title doubles as the toast's id. Dismissing it first means that a success leaves no old
  // failure on screen, and two actions with the same title share one toast.
  toast.dismiss(failureTitle);
  try {
    // The await brings a rejection into the catch below, so callers can drop the returned promise
    // with void.
    await action();
  } catch (error) {
    const description = friendlyGitError(error);
    // A command that is to be typed elsewhere stays in sight until the next try.
    const isToBeTyped = /\brun git /i.test(description);
    // A toast that never times out needs the close button. Advice with "Run git config" in it
    // stays this way, while the one about merge conflicts goes after 6 seconds.
    toast.error(failureTitle, {
      id: failureTitle,
      description,
      duration: isToBeTyped ? Number.POSITIVE_INFINITY : 6000,
      closeButton: isToBeTyped,
    });
  }
}

/*
 * Feeds raw git output through the error helpers and checks the start of the sentence the user
 * gets. The rows cover the order of the rules, the values filled into their messages, and the
 * fallback for output that no rule knows.
 */
import { expect, test } from 'vitest';
import { friendlyCloneError, friendlyGitError } from './friendlyGitError';

/**
 * The closing lines of a push that the server refused. Some rows put remote: lines before them,
 * which have to supply the reason; alone they lead to the sentence without one.
 */
const REFUSED =
  " ! [remote rejected] main -> main (pre-receive hook declined)\nerror: failed to push some refs to 'x'";

// Several rows guard against a rule that matches too much: 401 in a name, as in 401.pelm or
// fix-401, must not be read as refused credentials. The two rows with a remote "cannot lock ref"
// share the ending "failed to update ref" and differ in the line before: "but expected" leads to
// the advice to pull, while "exists" passes on the server's reason. In the last row 250 characters
// become 199 and an ellipsis, 200 together.
test.each([
  [undefined, 'Something went wrong. Please try again.'],
  ["Error invoking remote method 'git:pull': GitError: ", 'Something went wrong. Please try again.'],
  [
    `remote: error: GH006: Protected branch update failed\n${REFUSED}`,
    'Protected branch update failed. Push your',
  ],
  [`remote: Total 3\nremote: error: no tabs\n${REFUSED}`, 'The server rejected the push: no tabs. Fix what'],
  [REFUSED, 'The server rejected the push. Fix what'],
  [
    "remote: error: cannot lock ref 'refs/heads/main': is at 1f but expected 2e\n ! [remote rejected] main -> main (failed to update ref)",
    "The remote has commits you don't have yet. Pull first",
  ],
  [
    "remote: error: cannot lock ref 'refs/heads/a/b': 'refs/heads/a' exists\n ! [remote rejected] a/b -> a/b (failed to update ref)",
    'The server rejected the push: cannot lock ref',
  ],
  [' ! [rejected] HEAD -> main (fetch first)', "The remote has commits you don't have yet."],
  [
    'error: The following untracked working tree files would be overwritten by merge:',
    'Untracked files in your',
  ],
  ['error: Your local changes to the following files would be overwritten by merge:', 'You have uncommitted'],
  [
    "fatal: detected dubious ownership in repository at '/a'\nTo add an exception for this directory, call:\n\n\tgit config --global --add safe.directory /a",
    'Git leaves this repository alone because its folder belongs to another user. If you trust it, run git config --global --add safe.directory /a, then',
  ],
  [
    ' * branch            main       -> FETCH_HEAD\nfatal: refusing to merge unrelated histories',
    'The remote was started on its own and shares no commit with your branch. To join them, run git pull --no-rebase --allow-unrelated-histories origin main once',
  ],
  ['CONFLICT (content): Merge conflict in 401.pelm\nFrom /a', 'There are merge conflicts.'],
  ["fatal: 'origin' does not appear to be a git repository", "The remote repository wasn't found."],
  ['fatal: The requested URL returned error: 403', 'The remote rejected your credentials.'],
  ['fatal: error 4011', 'Error 4011'],
  ["fatal: couldn't find remote ref refs/heads/fix-401", "This branch isn't on the remote yet"],
  [
    "Your configuration specifies to merge with the ref 'refs/heads/a/b'\nfrom the remote, but no such ref was fetched.",
    'The remote has no branch "a/b": it was deleted there',
  ],
  ["fatal: 'fix-401' is already checked out at '/a'", "'fix-401' is already checked out"],
  ['Couldn\'t stage "401.pelm": Permission denied', 'Couldn\'t stage "401.pelm": Permission denied'],
  ['"/a" is not a git repository in this project.', "This folder isn't a git repository."],
  ["fatal: cannot lock ref 'HEAD': is at 1f but expected 2e", 'The branch has got another commit meanwhile'],
  ['No remote configured for pull', 'This repository has no remote yet.'],
  ["remote: Counting 3\nerror: failed to push some refs to 'x'", "Failed to push some refs to 'x'"],
  ["remote: one\nremote: two!\nremote: three\nerror: failed to push some refs to 'x'", 'One two!'],
  ['checking\nno texts, please\nhint: x', 'No texts, please'],
  ['hint: only', 'Hint: only'],
  ['x'.repeat(250), `X${'x'.repeat(198)}…`],
])('git said %j', (text, start) => {
  // Compares as many characters as the row gives, so a row can stop once its point is made. An
  // undefined text is passed on as the error itself, without an Error around it.
  expect(friendlyGitError(text && new Error(text)).slice(0, start.length)).toBe(start);
});

test("the core's own sentence about a clone stays as it is", () => {
  // Through friendlyGitError this text would match the rule for a missing repository and be
  // replaced by that rule's sentence.
  expect(friendlyCloneError(new Error('Repository not found. Check the URL'))).toBe(
    'Repository not found. Check the URL',
  );
});

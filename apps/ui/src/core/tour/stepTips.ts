/*
 * Holds the wording of the tour: one entry for each step, and the three smaller stages of the
 * commit step. It is plain data built once when the module loads, including the shortcut label in
 * `blockMenu`, so a label that changed later wouldn't show up here. Double braces such as
 * {{token}} are literal text in these strings, not placeholders to fill in.
 */
import { shortcutLabel } from '../commands/keyboardShortcuts';
import type { StepId } from '../getting-started/gettingStartedSteps';

interface StepTip {
  title: string;
  body: string;
  /**
   * Worded as a result, so it reads true only once the step has been carried out.
   */
  done: string;
  /** While the step's screen isn't open yet. */
  open?: string;
  /** After a request that no server answered. */
  unanswered?: string;
  /**
   * Extra hints that aren't needed to complete the step; here only `plugins` has them.
   */
  points?: string[];
}

/**
 * The `Record` type makes the compiler demand an entry for every `StepId`, so a new step can't be
 * added without its text. The texts quote labels, commands and file names from elsewhere, such as
 * Getting Started Checklist and 2-headers.pelm, and nothing checks those: a renamed button or file
 * has to be changed here by hand.
 */
export const STEP_TIPS: Record<StepId, StepTip> = {
  selectEnv: {
    title: 'Pick an environment',
    body: 'Click the environment picker in the top bar (it says No environment) and choose Local.',
    done: '{{user}} in the request now comes from Local.',
  },
  send: {
    title: 'Send your first request',
    body: 'Click Run, or press Cmd/Ctrl+Enter.',
    done: 'Your response is on the right.',
    unanswered:
      'No answer came: the server is on the internet. Check your connection and run it again, or go on with the next tip.',
  },
  writeEnv: {
    title: 'Write an environment variable',
    body: 'In Local, add a Private variable named token.',
    done: '{{token}} is saved, and kept out of Git.',
    open: 'Click the environment picker in the top bar, then Edit Environments.',
  },
  headers: {
    title: 'Add a headers block',
    body: 'Type /headers at the end of the file.',
    done: 'Headers added. Send it to see them in the response.',
  },
  blockMenu: {
    title: "Open a block's menu",
    body: `Click ⋮⋮ beside the headers block, or put the cursor in it and press ${shortcutLabel('BlockMenu')}`,
    done: 'Copy, cut, link or delete any block from this menu.',
  },
  reuse: {
    title: 'Reuse a block with @',
    body: 'Type @ at the end of the file, go to 2-headers.pelm and press → to see its blocks. Pick Headers with Enter.',
    done: 'Those headers are linked from 2-headers.pelm.',
  },
  commit: {
    title: 'Commit it to Git',
    body: 'In Source Control, stage the .pelm files and commit them.',
    done: 'Committed. To share it, use Link a remote repository below to publish it to GitHub, GitLab or similar.',
  },
  plugins: {
    title: 'Open a plugin',
    body: "Plugins add the blocks you've used. Click one to see what it adds.",
    done: 'This is its page: what it adds, its version and changelog.',
    points: ['Filter by Core (built in) or Community.'],
  },
  pluginActions: {
    title: 'Enable, disable or uninstall',
    body: 'Click Disable to turn it off, then Enable to bring it back. Uninstall removes it; you can install it again any time.',
    done: "That's how you manage any plugin, here or from ⋯ in the list.",
    open: 'Open a plugin from the list first.',
  },
  outside: {
    title: 'Run it outside the app',
    body: 'Copy a command below to run these files in CI, where Pelmor must be installed, or from an AI agent.',
    done: "That's the tour. Find it again under Help → Getting Started Checklist.",
  },
};

/**
 * Listed in the order in which Git needs them: a repository, then staged files, then the commit.
 * Each label carries its own number, so moving an entry means editing the labels too. `as const`
 * keeps the ids as the literal types 'init', 'stage' and 'commit', which lets the compiler catch a
 * misspelt one.
 */
export const COMMIT_TOUR_SUBSTEPS = [
  {
    id: 'init',
    label: '1 Initialize',
    body: "This project isn't a Git repo yet. Click Initialize Repository: it starts tracking this folder on your machine. Nothing is uploaded.",
  },
  {
    id: 'stage',
    label: '2 Stage',
    body: 'Your .pelm files show under Changes. Click + beside Changes to stage them all: staged files are what goes into the commit.',
  },
  {
    id: 'commit',
    label: '3 Commit',
    body: `Type a message, like "My first requests", and click Commit. That saves this version of your files in Git's history.`,
  },
] as const;

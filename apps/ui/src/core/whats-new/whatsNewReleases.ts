/**
 * Holds the highlights of each release, which the card, the dialog and the choice of announcement
 * all read. Their order carries meaning: the first release is taken for the newest, and its first
 * entry is the one that the card shows.
 */
export interface Highlight {
  /** One emoji, shown on the card only. */
  icon: string;
  /**
   * Unique within its release, as the dialog uses it as the React key.
   */
  title: string;
  /**
   * Above 110 characters the dialog folds it to two lines.
   */
  description: string;
}

/**
 * Its version is compared number by number with the last one seen, and also serves as the dialog's
 * React key, so no two releases may share one.
 */
export interface WhatsNewRelease {
  /** Without a "v". */
  version: string;
  /**
   * Display text, shown as written; the order of releases doesn't come from it.
   */
  date: string;
  /**
   * A release with an empty list is never announced, but still counts among those that the title
   * bar's button opens.
   */
  whatsnew: Highlight[];
}

/** Newest first. The whole list of changes is in `changelog/changelogEntries.ts`. */
export const whatsNewReleases: WhatsNewRelease[] = [
  {
    version: '0.1.0',
    date: 'December 2026',
    whatsnew: [
      {
        icon: '⚡',
        title: 'Requests as blocks',
        description:
          'Write HTTP, GraphQL, WebSocket, gRPC and MCP requests between your notes. Type / in a .pelm document to insert a block, and press Run to send it. The file stays plain text in your project folder.',
      },
      {
        icon: '🌍',
        title: 'Environments and history',
        description: 'Switch {{variables}} with the environment, and look back at what you sent.',
      },
      {
        icon: '🌿',
        title: 'Git, block by block',
        description: 'Commit, branch and merge in the window, with diffs that show which block changed.',
      },
      {
        icon: '🧩',
        title: 'Plugins and tools',
        description: 'Add plugins, import existing collections, search all files and open a terminal.',
      },
      {
        icon: '🤖',
        title: 'Command line and coding agents',
        description:
          '"pelmor run" sends the same documents in a build, and coding agents can write and run them.',
      },
    ],
  },
];

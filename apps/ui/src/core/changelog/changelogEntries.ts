/**
 * Holds the release notes as typed data, which `ChangelogTab` draws from top to bottom as they are
 * listed. A new group name needs a row in `GROUPS` there as well, or its changes stay unseen.
 */
export type ChangeGroup = 'Added' | 'Improved' | 'Changed' | 'Fixed' | 'Notes';

export interface ChangelogEntry {
  /**
   * Heading of the card and also its React key, so no two entries may share one.
   */
  version: string;
  /** Day/month/year. */
  date: string;
  /** Not shown. */
  title?: string;
  /**
   * An empty text leaves the paragraph out.
   */
  description: string;
  /** A name of `changelogIconTable`. */
  icon: string;
  /** Class names. */
  iconColor: string;
  /**
   * Goes on the whole card, while `iconColor` reaches only the icon.
   */
  bgColor: string;
  /** Plain texts, with links as `[text](address)`. */
  changes: Partial<Record<ChangeGroup, string[]>>;
}

/** Newest first. */
export const changelogEntries: ChangelogEntry[] = [
  {
    version: 'v0.1.0',
    date: '26/12/2026',
    title: 'The first release',
    description:
      'The first release: build, test and document web APIs in plain-text .pelm documents that live in your project folder.',
    icon: 'Rocket',
    iconColor: 'text-accent',
    bgColor: 'bg-panel',
    changes: {
      Added: [
        'A block editor for .pelm documents, with requests between your notes.',
        'HTTP, GraphQL, WebSocket, gRPC and MCP requests.',
        'Environments with public and private variables.',
        'A history of requests and responses, switched on in Settings.',
        'Git: commit, branch, push and pull, with diffs block by block.',
        'Plugins, and importers for existing collections and API descriptions.',
        'A terminal, and find and replace in all files.',
        '"pelmor run" sends the same documents from the command line.',
        'Skills and an MCP server for coding agents.',
      ],
    },
  },
];

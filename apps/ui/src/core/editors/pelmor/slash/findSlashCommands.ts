import type { SlashCommand, SlashGroup } from '@pelmor/sdk/ui';
import type { Section } from '../sections/sections';

export interface SlashEntry {
  group: SlashGroup;
  command: SlashCommand;
  /** False when the section already has the one block of this kind that it takes. */
  isEnabled: boolean;
  /** The query is the command's whole trigger. */
  isExact: boolean;
}

const normalize = (text: string): string => text.trim().toLowerCase();

/** The commands whose label, trigger or alias contains the query, in the order of their groups. */
export function findSlashCommands(groups: SlashGroup[], query: string, section: Section): SlashEntry[] {
  const wanted = normalize(query);
  const blocks = section.blocks.map(({ node }) => node);
  const kindOf = (type: string) => blocks[0]?.type.schema.nodes[type]?.spec.singleton || type;
  const taken = new Set(blocks.map(({ type }) => kindOf(type.name)));
  return groups.flatMap((group) =>
    group.commands.flatMap((command) => {
      const { label, slash = '', aliases = [], singleton, compareKeys = [] } = command;
      const trigger = slash.replace(/^\//, '');
      if (![label, trigger, ...aliases].some((word) => normalize(word).includes(wanted))) return [];
      const types = typeof compareKeys === 'function' ? compareKeys(blocks) : compareKeys;
      const isEnabled = !singleton || !types.some((type) => taken.has(kindOf(type)));
      return { group, command, isEnabled, isExact: wanted !== '' && normalize(trigger) === wanted };
    }),
  );
}

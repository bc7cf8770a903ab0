import type { MarkdownPart } from './splitMarkdown';

export type ShownPart = MarkdownPart & { id: string };

export interface PartGroup {
  id: string;
  parts: ShownPart[];
}

export const GROUP_SIZE = 30;

let lastId = 0;
const newId = () => String(++lastId);

/**
 * The browser styles all siblings of a new element again, so parts stand in small groups. A part whose text is the same
 * keeps its id and its group, and is then neither parsed nor drawn again.
 */
export function groupParts(parts: MarkdownPart[], before: PartGroup[] = []): PartGroup[] {
  const known = new Map(
    before.flatMap((group) => group.parts.map(({ key, id }) => [key, { id, group }] as const)),
  );
  const taken = new Set<PartGroup>();
  const groups: PartGroup[] = [];
  for (const part of parts) {
    // What is typed at the very top stays in the first group.
    const { id = newId(), group = groups.length === 0 ? before[0] : undefined } = known.get(part.key) ?? {};
    if (group && !taken.has(group)) {
      taken.add(group);
      groups.push({ id: group.id, parts: [] });
    } else if (!group && (groups.at(-1)?.parts.length ?? GROUP_SIZE) >= GROUP_SIZE)
      groups.push({ id: newId(), parts: [] });
    groups.at(-1)?.parts.push({ ...part, id });
  }
  return groups;
}

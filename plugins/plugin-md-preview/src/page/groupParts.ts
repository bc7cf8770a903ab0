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
 * keeps its id and its group, and is then neither parsed nor drawn again. One that was edited keeps them too, or its
 * pictures would vanish until they are loaded again.
 */
export function groupParts(parts: MarkdownPart[], before: PartGroup[] = []): PartGroup[] {
  const shown = before.flatMap((group) => group.parts.map(({ key, id }) => ({ key, id, group })));
  const known = new Map(shown.map(({ key }, index) => [key, index]));
  const kept = new Set(parts.map(({ key }) => key));
  let last = -1;
  const taken = new Set<PartGroup>();
  const groups: PartGroup[] = [];
  for (const part of parts) {
    let index = known.get(part.key);
    const next = shown[last + 1];
    if (index === undefined && next && !kept.has(next.key)) {
      index = last + 1;
      kept.add(next.key);
    }
    last = index ?? last;
    // What is typed at the very top stays in the first group.
    const { id = newId(), group = groups.length === 0 ? before[0] : undefined } = shown[index ?? -1] ?? {};
    if (group && !taken.has(group)) {
      taken.add(group);
      groups.push({ id: group.id, parts: [] });
    } else if (!group && (groups.at(-1)?.parts.length ?? GROUP_SIZE) >= GROUP_SIZE)
      groups.push({ id: newId(), parts: [] });
    groups.at(-1)?.parts.push({ ...part, id });
  }
  return groups;
}

import type { ReactNode } from 'react';

/** For the lists in manifests and release notes, which may hold anything. */
export const listOf = <Item,>(items: Item[] | undefined): Item[] =>
  Array.isArray(items) ? items.filter(Boolean) : [];

export function Bullets({ texts }: { texts: string[] | undefined }): ReactNode {
  return (
    <ul className="flex list-disc flex-col gap-1 pl-5 marker:text-text-muted">
      {[...new Set(listOf(texts).map(String))].map((text) => (
        <li key={text}>{text}</li>
      ))}
    </ul>
  );
}

export const headingClasses = 'text-xs font-semibold tracking-[.06em] text-text-muted uppercase';

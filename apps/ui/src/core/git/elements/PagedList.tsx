/*
 * Renders a long list in steps of 200 rows, with a button below that reveals the next step.
 */
import { type ReactNode, useState } from 'react';

const SCM_LIST_PAGE_SIZE = 200;

export const moreButtonClasses =
  'flex h-[22px] w-full items-center justify-center gap-1.5 text-sm text-text-muted hover:bg-hover hover:text-text';

function ShowMoreButton({
  shown,
  total,
  onShowMore,
}: {
  shown: number;
  total: number;
  onShowMore: () => void;
}): ReactNode {
  // Of 450 items, 200 are shown first and 250 are hidden; after two clicks shown is 600, hidden is
  // -150 and the button is gone.
  const hidden = total - shown;
  return (
    hidden > 0 && (
      <button type="button" className={moreButtonClasses} onClick={onShowMore}>
        Show {Math.min(hidden, SCM_LIST_PAGE_SIZE)} more ({hidden} not shown)
      </button>
    )
  );
}

/** The first rows of a list that may hold thousands, and more on request. */
export function PagedList<Item>({
  items,
  renderRow,
}: {
  items: Item[];
  renderRow: (item: Item) => ReactNode;
}): ReactNode {
  // Survives a change of items; it starts over when the list is mounted anew.
  const [shown, setShown] = useState(SCM_LIST_PAGE_SIZE);
  return (
    <>
      {items.slice(0, shown).map(renderRow)}
      <ShowMoreButton
        shown={shown}
        total={items.length}
        onShowMore={() => setShown(shown + SCM_LIST_PAGE_SIZE)}
      />
    </>
  );
}

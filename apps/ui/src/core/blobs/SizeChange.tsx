/*
 * Puts a change between two versions into words: its kind, and how the size moved. Both parts get
 * the kind from changeKindOf, so they agree about which version exists.
 */
import { formatBytes } from '@pelmor/engine';
import { ArrowRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from '../elements/classes';
import { type BlobPair, changeKindOf } from './classifyBlobs';

/**
 * The keys are the results of changeKindOf. A renamed file changes only the word and keeps the
 * colour of its kind.
 */
const COLORS = { added: 'text-vcs-added', deleted: 'text-vcs-removed', changed: 'text-vcs-modified' };

export function ChangeWord({ isRenamed, ...pair }: BlobPair & { isRenamed: boolean }): ReactNode {
  const kind = changeKindOf(pair);
  return <span className={COLORS[kind]}>{isRenamed ? 'renamed' : kind}</span>;
}

export function SizeChange(pair: BlobPair): ReactNode {
  const kind = changeKindOf(pair);
  const [before, after] = [pair.base?.size ?? 0, pair.compare?.size ?? 0];
  // An added or deleted file has one size worth showing. Two versions show both sizes and the
  // difference: from 3000 to 2000 bytes growth is -1000, so the sign is written by hand and the
  // amount formatted without it.
  if (kind !== 'changed') return formatBytes(kind === 'added' ? after : before);
  const growth = after - before;
  return (
    <span className="inline-flex items-center gap-1.5 whitespace-nowrap">
      {formatBytes(before)} <ArrowRight size={12} role="img" aria-label="to" /> {formatBytes(after)}{' '}
      <span className={classes(growth > 0 && COLORS.added, growth < 0 && COLORS.deleted)}>
        ({growth === 0 ? 'same size' : `${growth > 0 ? '+' : '−'}${formatBytes(Math.abs(growth))}`})
      </span>
    </span>
  );
}

import { parseConflictMarkers } from '@pelmor/document';
import { useMemo } from 'react';
import { useGitFileAtRef } from '../../git/data/queries';
import { carryEdit, editedSideOf } from './carryEdit';

const SIDE_REFS = { current: ':2', incoming: ':3' };

/** See `carryEdit`. Git still has the versions that are being merged; without an index it isn't asked. */
export function useCarriedEdit(file: string, content: string, index: number | undefined): string | undefined {
  const side = useMemo(
    () => (index === undefined ? undefined : editedSideOf(parseConflictMarkers(content), index)),
    [content, index],
  );
  const { data: base } = useGitFileAtRef(side && ':1', file);
  const { data: edited } = useGitFileAtRef(side && SIDE_REFS[side], file);
  return useMemo(
    () => (index !== undefined && base && edited ? carryEdit(content, index, base, edited) : undefined),
    [content, index, base, edited],
  );
}

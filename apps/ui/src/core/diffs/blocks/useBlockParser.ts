import type { BlockNode } from '@pelmor/contract';
import type { ParseCache } from '@pelmor/document';
import { useMemo } from 'react';
import { usePelmorExtensionsAndSchema } from '../../editors/pelmor/usePelmorExtensionsAndSchema';
import { parseDiffBlocks } from './parseDiffBlocks';

export type BlockParser = (text: string) => BlockNode[];

/** For the versions of one document. A block that they share is read once and stays one object, so its preview stays too. */
export function useBlockParser(): BlockParser {
  const { memoizedSchema: schema } = usePelmorExtensionsAndSchema();
  return useMemo(() => {
    const cache: ParseCache = new Map();
    return (text) => parseDiffBlocks(text, schema, cache);
  }, [schema]);
}

import {
  blockOwnership,
  coreSchema,
  createMarkdownSerializer,
  documentJsonToMarkdown,
  parseMarkdown,
} from '@pelmor/document';
import type { DocumentFormat } from '@pelmor/sdk';
import { cacheKeys } from '../../core/cache/cacheKeys';
import { getQueryClient } from '../../core/cache/queryClient';

/** What the editor's own saves write with. */
export const writeOptions = () => ({
  version: getQueryClient().getQueryData<string>(cacheKeys.version()),
  owners: blockOwnership,
});

/** Without the editor's schema, whose loading would block the page. */
export function documentFormat(): DocumentFormat {
  const options = writeOptions();
  return {
    read: (text) => parseMarkdown(text).content ?? [],
    write: (content) => documentJsonToMarkdown({ type: 'doc', content }, coreSchema, options),
    writeMarkdown: (content) => createMarkdownSerializer(coreSchema).serialize({ type: 'doc', content }),
  };
}

import {
  blockOwnership,
  createMarkdownSerializer,
  documentJsonToMarkdown,
  parseMarkdown,
} from '@pelmor/document';
import type { DocumentFormat } from '@pelmor/sdk/ui';
import { cacheKeys } from '../../core/cache/cacheKeys';
import { getQueryClient } from '../../core/cache/queryClient';
import { getExtensionsAndSchema } from '../../core/editors/pelmor/usePelmorExtensionsAndSchema';

export function documentFormat(): DocumentFormat {
  const schema = getExtensionsAndSchema().memoizedSchema;
  const options = {
    version: getQueryClient().getQueryData<string>(cacheKeys.version()),
    owners: blockOwnership,
  };
  return {
    read: (text) => parseMarkdown(text, schema).content ?? [],
    write: (content) => documentJsonToMarkdown({ type: 'doc', content }, schema, options),
    writeMarkdown: (content) => createMarkdownSerializer(schema).serialize({ type: 'doc', content }),
  };
}

import type { BlockViewProps, CodeEditorProps } from '@pelmor/sdk/ui';
import { useEffect, useMemo } from 'react';
import { create } from 'zustand';
import { useSchema } from './schemas';

type QueryLanguage = typeof import('./queryLanguage');

const useLoadedLanguage = create<{ language?: QueryLanguage }>(() => ({}));

/** The GraphQL library is large: the first query that is drawn loads it. */
function useLanguage(): QueryLanguage | undefined {
  useEffect(() => {
    void import('./graphql.packed').then((language) => useLoadedLanguage.setState({ language }));
  }, []);
  return useLoadedLanguage(({ language }) => language);
}

export function useQueryExtensions({ editor, node }: BlockViewProps): CodeEditorProps['extensions'] {
  const language = useLanguage();
  const schema = useSchema(editor, node)?.schema;
  return useMemo(() => language?.queryExtensions(schema), [language, schema]);
}

export function useQueryValidator({ editor, node }: BlockViewProps): CodeEditorProps['validateFn'] {
  const language = useLanguage();
  const schema = useSchema(editor, node)?.schema;
  return (text) => language?.findQueryProblems(text, schema) ?? [];
}

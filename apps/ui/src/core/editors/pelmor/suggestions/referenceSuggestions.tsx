import { Extension } from '@tiptap/core';
import { PluginKey } from '@tiptap/pm/state';
import type { ReactNode } from 'react';
import { type SuggestionListProps, suggestionPlugin } from './suggestionPlugin';
import { matching, VariableList } from './VariableList';

const REQUEST_FIELDS = [
  { label: 'headers', description: 'Request headers' },
  { label: 'body', description: 'Request body' },
  { label: 'bodyParams', description: 'Request parameters' },
  { label: 'contentType', description: 'Content Type' },
  { label: 'metadata', description: 'Authentication data' },
  { label: 'queryParams', description: 'Query parameters' },
  { label: 'method', description: 'HTTP method' },
  { label: 'url', description: 'Request URL' },
  { label: 'pathParams', description: 'Path parameters' },
];

const RESPONSE_FIELDS = [
  { label: 'status', description: 'Response status code' },
  { label: 'headers', description: 'Response headers' },
  { label: 'body', description: 'Response body' },
  { label: 'contentType', description: 'Content Type' },
];

function RequestFields(props: SuggestionListProps): ReactNode {
  return <VariableList {...props} items={matching(REQUEST_FIELDS, props.query)} prefix="{{$req." />;
}

function ResponseFields(props: SuggestionListProps): ReactNode {
  return <VariableList {...props} items={matching(RESPONSE_FIELDS, props.query)} prefix="{{$res." />;
}

/** Offers the fields of a reference. Its closing braces come from the brace pairing. */
const referenceSuggestion = (name: string, trigger: RegExp, List: typeof RequestFields): Extension =>
  Extension.create({
    name,
    addProseMirrorPlugins() {
      return [
        suggestionPlugin({
          editor: this.editor,
          key: new PluginKey(name),
          trigger,
          allow: ({ selection }) => selection.$from.parent.type.name === 'paragraph',
          List,
        }),
      ];
    },
  });

export const reqSuggestion = referenceSuggestion('reqSuggestion', /\{\{\$req\.\$?(\w*)$/, RequestFields);
export const resSuggestion = referenceSuggestion('resSuggestion', /\{\{\$res\.\$?(\w*)$/, ResponseFields);

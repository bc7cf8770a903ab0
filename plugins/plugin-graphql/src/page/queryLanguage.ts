import { autocompletion } from '@codemirror/autocomplete';
import type { Extension } from '@codemirror/state';
import type { CodeProblem } from '@pelmor/sdk/ui';
import { completion, graphqlLanguageSupport, stateExtensions } from 'cm6-graphql';
import { GraphQLError, type GraphQLSchema, parse, validate } from 'graphql';

/** Not the library's own lint, which takes every `{{name}}` for a mistake. */
export const queryExtensions = (schema?: GraphQLSchema): Extension => [
  graphqlLanguageSupport(),
  completion,
  // The open list is drawn anew at each key; the rest comes as it is scrolled to.
  autocompletion({ maxRenderedOptions: 20 }),
  stateExtensions(schema),
];

export function findQueryProblems(text: string, schema?: GraphQLSchema): CodeProblem[] {
  return findErrors(text, schema).map(({ message, locations }) => ({
    message,
    ...(locations?.[0] ?? { line: 1, column: 1 }),
  }));
}

function findErrors(text: string, schema?: GraphQLSchema): readonly GraphQLError[] {
  if (!text.trim()) return [];
  try {
    const document = parse(text);
    return schema ? validate(schema, document) : [];
  } catch (error) {
    // A reference outside a string may stand for any piece of a query.
    return error instanceof GraphQLError && !/\{\{[^{}]+\}\}/.test(text) ? [error] : [];
  }
}

// The schemas that were loaded in this window. A document keeps only where its schema comes from.
import { decoderFor, type PelmBlock } from '@pelmor/sdk';
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { GraphQLSchema } from 'graphql';
import { create } from 'zustand';
import { context } from './pluginContext';

export interface LoadedSchema {
  /** Stays while it is loaded again, and when that fails. */
  schema?: GraphQLSchema;
  error?: string;
  /** Stands for the load that is under way; the outcome of an earlier one is dropped. */
  loading?: object;
}

export interface SchemaSource {
  kind: 'file' | 'server';
  /** The file's path, or the address as it is written. */
  place: string;
}

const useSchemas = create<Record<string, LoadedSchema>>(() => ({}));

/** With the document, since variables and relative paths mean something else in another project. */
const keyOf = ({ storage }: Editor, source?: SchemaSource) =>
  JSON.stringify([Reflect.get(storage, 'source') ?? Reflect.get(storage, 'tabId'), source]);

export function sourceOf({ attrs }: Node): SchemaSource | undefined {
  if (attrs.schemaFilePath) return { kind: 'file', place: String(attrs.schemaFilePath) };
  return typeof attrs.schemaUrl === 'string' ? { kind: 'server', place: attrs.schemaUrl } : undefined;
}

export const useSchema = (editor: Editor, queryBody: Node): LoadedSchema | undefined =>
  useSchemas((schemas) => schemas[keyOf(editor, sourceOf(queryBody))]);

type SchemaReader = typeof import('./readSchema');

async function load(key: string, read: (reader: SchemaReader) => Promise<GraphQLSchema>): Promise<void> {
  const loading = {};
  const { schema } = useSchemas.getState()[key] ?? {};
  useSchemas.setState({ [key]: { schema, loading } });
  const outcome = await import('./graphql.packed').then(read).then(
    (loaded) => ({ schema: loaded }),
    (failure: Error) => ({ schema, error: failure.message }),
  );
  if (useSchemas.getState()[key]?.loading === loading) useSchemas.setState({ [key]: outcome });
}

export const isOutsideProject = (path: string): boolean =>
  /^([\\/]|[a-z]:)|(^|[\\/])\.\.([\\/]|$)/i.test(path);

export const loadFromFile = (editor: Editor, place: string): Promise<void> =>
  load(keyOf(editor, { kind: 'file', place }), async ({ schemaFromFile }) => {
    const text = await (isOutsideProject(place) ? context.files : context.fs).read(place);
    if (!text.trim()) throw new Error('The file is missing or empty.');
    return schemaFromFile(text);
  });

/** Sends the introspection query in place of the section's own, to the same address with the same credentials. */
export const loadFromServer = (editor: Editor, pos: number, place: string): Promise<void> =>
  load(keyOf(editor, { kind: 'server', place }), async ({ introspectionQuery, schemaFromAnswer }) => {
    const replaceQuery = (block: PelmBlock): PelmBlock[] => {
      if (block.type === 'gqlvariables') return [];
      if (block.type !== 'gqlquery') return [block];
      return [{ type: 'gqlquery', attrs: { endpoint: place, body: introspectionQuery } }];
    };
    const response = await context.sendQuietly(editor, pos, (blocks) => blocks.flatMap(replaceQuery));
    if (response.statusCode === 0) throw new Error(response.error);
    const text = decoderFor(response.contentType, response.bodyBytes).decode(response.bodyBytes);
    return schemaFromAnswer(text, response);
  });

import { $RefParser, JSONParserErrorGroup, MissingPointerError } from '@apidevtools/json-schema-ref-parser';
import { messageOf } from '@pelmor/sdk';
import { parseSource } from '../parseSource';
import { type Fields, fieldsOf } from '../values';

/** The text of a file that the description may read; rejects with the reason for any other. */
export type ReadFile = (path: string) => Promise<string>;

// Files get addresses of a host that can't exist, so that the library reads paths alike on every system.
const LOCAL = 'https://description.invalid';

const addressOf = (path: string) =>
  `${LOCAL}/${path.split(/[/\\]/).filter(Boolean).map(encodeURIComponent).join('/')}`;

/** Replaces each `$ref` by what it names, which may lead in circles. One that can't be followed becomes null and a note. */
export async function resolveReferences(
  source: Fields,
  path: string,
  readFile: ReadFile,
): Promise<{ description: Fields; notes: string[] }> {
  const notes = new Set<string>();
  async function read({ url, reference = url }: { url: string; reference?: string }): Promise<string> {
    try {
      if (!url.startsWith(`${LOCAL}/`))
        throw new Error('Only paths of files are followed, and no server is asked.');
      const text = await readFile(decodeURIComponent(url.slice(LOCAL.length)).replace(/^\/(?=[a-z]:)/i, ''));
      return JSON.stringify(parseSource(text) ?? null);
    } catch (failure) {
      const withoutCredentials = reference.replace(/\?.*|(?<=\/\/)[^/]*@/g, '');
      notes.add(`The $ref to ${withoutCredentials} wasn't followed. ${messageOf(failure)}`);
      throw failure;
    }
  }

  const parser = new $RefParser();
  try {
    await parser.dereference(addressOf(path), source, {
      continueOnError: true,
      resolve: { file: false, http: false, own: { order: 1, canRead: true, read } },
      parse: {
        json: false,
        yaml: false,
        text: false,
        binary: false,
        own: {
          order: 1,
          canParse: true,
          allowEmpty: true,
          parse: ({ data }: { data: unknown }) => JSON.parse(String(data)),
        },
      },
    });
  } catch (failure) {
    if (!(failure instanceof JSONParserErrorGroup)) throw failure;
    for (const error of failure.errors)
      if (error instanceof MissingPointerError) notes.add(`The $ref to ${error.targetRef} names nothing.`);
  }
  return { description: fieldsOf(parser.schema), notes: [...notes] };
}

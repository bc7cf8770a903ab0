/*
 * Finds out from the keys at the root of a parsed text which format it is in, checks the version
 * and calls that format's reader. `readCollection` leaves this to `read`, then refuses a result
 * with neither requests nor variables and fills in a missing name. The tests in `read` run from
 * telling keys to loose ones: a bare `items` list is tried last, and a text that passes none of
 * them is an error.
 */
import type { Collection, Environment, Folder } from '../Collection';
import { readOpenApi } from './openapi/readOpenApi';
import { type ReadFile, resolveReferences } from './openapi/resolveReferences';
import { parseSource } from './parseSource';
import { readBruno } from './readBruno';
import { readHar } from './readHar';
import { readInsomnia4, readInsomnia5 } from './readInsomnia';
import { readPostman, readPostmanEnvironment } from './readPostman';
import { at, fieldsOf, listOf, textOf } from './values';

export interface Source {
  text: string;
  /** Absolute; only a name for a text that has no file. */
  path: string;
}

/**
 * Only the first 20 characters of the version are quoted, so that a strange value can't flood the
 * message.
 */
function requireVersion(format: string, found: unknown, accepted: RegExp, advice: string): void {
  const version = textOf(found);
  if (!accepted.test(version))
    throw new Error(
      `It is in version ${version.slice(0, 20)} of the ${format} format. Only ${advice} can be imported.`,
    );
}

async function read({ text, path }: Source, name: string, readFile: ReadFile): Promise<Collection> {
  const source = fieldsOf(parseSource(text));
  // `swaggerVersion` is looked at so that a description of version 1.2 fails with a message about
  // its version, not as an unknown format.
  const specification = source.openapi ?? source.swagger ?? source.swaggerVersion;
  if (specification !== undefined) {
    requireVersion('OpenAPI', specification, /^[23](\.|$)/, '2 and 3');
    const { description, notes } = await resolveReferences(source, path, readFile);
    return readOpenApi(description, notes);
  }
  // An export with `requests` and `order` but no schema counts as version 1 and is refused by that
  // number, while one with `item` and no schema is taken for 2.1.
  if (source.item || (source.requests && source.order)) {
    const version = /v(\d+\.\d+)/.exec(textOf(at(source.info, 'schema')))?.[1];
    requireVersion('Postman', version ?? (source.item ? '2.1' : '1'), /^2\.[01]$/, '2.0 and 2.1');
    return readPostman(source);
  }
  if (Array.isArray(source.values)) return readPostmanEnvironment(source);
  if (source.__export_format !== undefined) {
    requireVersion('Insomnia', source.__export_format, /^4$/, '4 and 5');
    return readInsomnia4(source, name);
  }
  const insomniaVersion = /\.insomnia\.rest\/(.*)/.exec(textOf(source.type))?.[1];
  if (insomniaVersion !== undefined) {
    requireVersion('Insomnia', insomniaVersion, /^5\./, '4 and 5');
    return readInsomnia5(source);
  }
  if (Array.isArray(at(source.log, 'entries'))) {
    requireVersion('HAR', at(source.log, 'version') || '1.1', /^1\./, '1.x');
    return readHar(source, name);
  }
  // This has to come before the test for `items` below, which would accept an empty list and lose
  // the advice to export into one file.
  const isFolderOfFiles = source.bundled === false || source.type === 'collection';
  if (isFolderOfFiles && listOf(source.items).length === 0)
    throw new Error(
      'It holds no requests: they lie beside it, in files of their own. Export the collection into one file, and import that.',
    );
  if (source.opencollection !== undefined || Array.isArray(source.items)) {
    requireVersion('Bruno', source.opencollection ?? source.version ?? 1, /^1(\.|$)/, '1');
    return readBruno(source);
  }
  throw new Error('It is no Postman, Insomnia or Bruno export, no OpenAPI description and no HAR file.');
}

/**
 * An item without `items` is a request. Folders count only if there is a request at some depth in
 * them.
 */
const holdsRequest = ({ items }: Folder): boolean =>
  items.some((item) => !('items' in item) || holdsRequest(item));

const holdsVariable = ({ variables = [], children = [] }: Partial<Environment>): boolean =>
  variables.length > 0 || children.some(holdsVariable);

/** Finds the format and its reader. `readFile` serves the `$ref`s of a description. */
export async function readCollection(source: Source, readFile: ReadFile): Promise<Collection> {
  // Drops the directories and the last extension only: `/a/Shop.v2.json` gives `Shop.v2`.
  const name = source.path.replace(/^.*[/\\]/, '').replace(/\.\w+$/, '');
  const collection = await read(source, name, readFile);
  const { variables, environments: children, notes = [] } = collection;
  // An export of variables alone is fine. Up to three notes join the error, since they may tell
  // why nothing was left to import.
  if (!holdsRequest(collection) && !holdsVariable({ variables, children }))
    throw new Error(['It holds no requests and no variables.', ...notes.slice(0, 3)].join(' '));
  return { ...collection, name: collection.name.trim() || name };
}

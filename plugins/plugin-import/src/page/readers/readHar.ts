/*
 * Turns the entries of a recording into requests, with one folder for each host. `readHar` checks
 * the address of an entry before it calls `readRequest`, which relies on a parsed URL; an entry
 * that fails the check leaves a note and the rest are still read.
 */
import type { Body, Collection, Folder, SourceRequest } from '../Collection';
import {
  at,
  decodedRow,
  type Fields,
  fieldsOf,
  listOf,
  noteIf,
  recordsOf,
  rowOf,
  rowsOf,
  textOf,
} from './values';

const madeBySender = /^(:|(host|content-length|connection|transfer-encoding)$)/i;

function readBody({ mimeType, text, params }: Fields): Body | undefined {
  const contentType = textOf(mimeType);
  // A recorded text wins over `params`, which are used only when it is missing or empty.
  if (text) return { kind: 'text', text: textOf(text), contentType };
  if (listOf(params).length === 0) return undefined;
  if (!contentType.startsWith('multipart/')) return { kind: 'form', rows: rowsOf(params).map(decodedRow) };
  const rows = recordsOf(params).map((part) =>
    part.fileName ? { ...rowOf(part), value: textOf(part.fileName), isFile: true } : rowOf(part),
  );
  return { kind: 'multipart', rows };
}

function readRequest(request: Fields, { pathname }: URL): SourceRequest {
  const method = textOf(request.method);
  // The unfiltered list is kept because `content-length`, which is dropped from the headers, still
  // helps to tell below whether a body is lacking.
  const recorded = rowsOf(request.headers);
  const headers = recorded.filter(({ key }) => !madeBySender.test(key));
  const body = readBody(fieldsOf(request.postData));
  // Browsers give an upload whose body they leave out the size 0 or -1.
  const sizes = [request.bodySize, recorded.find(({ key }) => /^content-length$/i.test(key))?.value];
  // The list of cookies is used only if no `Cookie` header was recorded, else they would be there
  // twice.
  return {
    name: `${method} ${pathname}`,
    method,
    url: textOf(request.url),
    headers,
    cookies: headers.some(({ key }) => /^cookie$/i.test(key)) ? [] : rowsOf(request.cookies),
    body,
    notes: noteIf(
      !body && method !== 'GET' && sizes.some((size) => Number(size) > 0),
      'The recording lacks its body.',
    ),
  };
}

export function readHar(source: Fields, name: string): Collection {
  const hosts = new Map<string, Folder>();
  const notes: string[] = [];
  for (const [index, entry] of listOf(at(source.log, 'entries')).entries()) {
    const request = fieldsOf(at(entry, 'request'));
    const address = textOf(request.url);
    if (!/^https?:/i.test(address) || !URL.canParse(address)) {
      notes.push(`Entry ${index + 1} was left out: it has no http or https address.`);
      continue;
    }
    const url = new URL(address);
    // `host` includes a port that isn't the default one, so `localhost:3000` and `localhost:4000`
    // get separate folders.
    const folder = hosts.get(url.host) ?? { name: url.host, items: [] };
    hosts.set(url.host, folder);
    folder.items.push(readRequest(request, url));
  }
  // A map keeps the order of insertion, so folders appear in the order in which their hosts were
  // first recorded.
  return { name, items: [...hosts.values()], environments: [], notes };
}

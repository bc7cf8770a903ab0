/*
 * Proposes a name for saving a body, trying the encoded name in the header, then the plain one,
 * then the last part of the path that isn't empty. Only a name from the address can gain an
 * extension.
 */
import type { ResponseObject } from '@pelmor/sdk';
import { mediaTypeOf } from './bodyKindOf';

/** The name that the server gives its body, or else the end of the address. Whoever saves makes it a plain name. */
export function proposeFileName({
  headers,
  url,
  contentType,
}: Pick<ResponseObject, 'headers' | 'url' | 'contentType'>): string {
  const disposition = headers.find(({ key }) => key.toLowerCase() === 'content-disposition')?.value ?? '';
  // From `filename*=UTF-8''a%20b.txt` this takes `a%20b.txt`, which decodes to `a b.txt`.
  const encoded = /filename\*\s*=\s*[\w-]*'[\w-]*'([^;\s]+)/i.exec(disposition)?.[1];
  if (encoded) return decoded(encoded);
  const [, quoted, bare] = /filename\s*=\s*(?:"((?:[^"\\]|\\.)+)"|([^;\s"]+))/i.exec(disposition) ?? [];
  const given = quoted?.replace(/\\(["\\])/g, '$1') ?? bare;
  if (given) return given;

  const path = URL.canParse(url) ? new URL(url).pathname : '';
  const name = decoded(path.split('/').findLast(Boolean) ?? 'response');
  return name.includes('.') ? name : name + extensionOf(mediaTypeOf(contentType));
}

function extensionOf(type: string): string {
  if (type === 'text/plain') return '.txt';
  // `image/svg+xml` gives `.svg`, not `.xml`; `application/octet-stream` fits neither form and
  // adds nothing.
  const extension = /\/(svg)\+|[/+]([a-z\d]{2,4})$/.exec(type);
  return extension ? `.${extension[1] ?? extension[2]}` : '';
}

/**
 * A stray percent sign, as in `100%`, makes decoding throw; the text then stays as it came.
 */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

import type { RequestContent, StreamedContent } from '../http/exchange';

export type FormPart =
  | { name: string; value: string }
  | { name: string; fileName: string; contentType: string; file: RequestContent };

/** A form whose files are read while it is sent. */
export function multipartContent(parts: readonly FormPart[]): {
  content: StreamedContent;
  contentType: string;
} {
  const boundary = `----pelmor-${crypto.randomUUID()}`;
  const pieces: RequestContent[] = [];
  for (const part of parts) {
    pieces.push(Buffer.from(`--${boundary}\r\n${partHeaders(part)}\r\n\r\n`));
    pieces.push('file' in part ? part.file : Buffer.from(part.value));
    pieces.push(Buffer.from('\r\n'));
  }
  pieces.push(Buffer.from(`--${boundary}--\r\n`));
  return {
    contentType: `multipart/form-data; boundary=${boundary}`,
    content: {
      size: pieces.reduce(
        (size, piece) => size + (piece instanceof Uint8Array ? piece.length : piece.size),
        0,
      ),
      async *read() {
        for (const piece of pieces) {
          if (piece instanceof Uint8Array) yield piece;
          else yield* piece.read();
        }
      },
    },
  };
}

function partHeaders(part: FormPart): string {
  const field = `Content-Disposition: form-data; name="${quoted(part.name)}"`;
  if (!('file' in part)) return field;
  return `${field}; filename="${quoted(part.fileName)}"\r\nContent-Type: ${part.contentType}`;
}

/** The escapes that browsers use in these two places. */
const quoted = (text: string) =>
  text.replace(/["\r\n]/g, (character) => ({ '"': '%22', '\r': '%0D', '\n': '%0A' })[character] ?? '');

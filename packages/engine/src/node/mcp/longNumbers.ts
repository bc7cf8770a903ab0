import { type EventSourceMessage, EventSourceParserStream } from 'eventsource-parser/stream';
import { parseExactJson } from '../../capture/exactJson';

/** The MCP library would round whole numbers above 2^53, so they pass through it as texts that begin with this. */
const mark = crypto.randomUUID();
const markedNumber = new RegExp(`"${mark}(-?\\d+)"`, 'g');

function markLongNumbers(json: string): string {
  if (!/\d{16}/.test(json)) return json;
  try {
    return JSON.stringify(parseExactJson(json), (_, value) =>
      typeof value === 'bigint' ? mark + value : value,
    );
  } catch {
    // The library says what is wrong with it.
    return json;
  }
}

export function restoreLongNumbers(result: Record<string, unknown>): Record<string, unknown> {
  const text = JSON.stringify(result);
  if (!text.includes(mark)) return result;
  return parseExactJson(text.replace(markedNumber, '$1')) as Record<string, unknown>;
}

/** A server's answer, JSON or a stream of events, whose long numbers the library passes on whole. */
export function keepLongNumbers(response: Response): Response {
  if (response.body && /^text\/event-stream/i.test(response.headers.get('Content-Type') ?? ''))
    return new Response(markEvents(response.body), response);
  return Object.assign(response, {
    json: async () => JSON.parse(markLongNumbers(await response.text())),
  });
}

function markEvents(body: ReadableStream<Uint8Array>): ReadableStream<Uint8Array> {
  let marked: TransformStreamDefaultController<Uint8Array>;
  // Node's stream for it takes each letter alone, half a second for a megabyte.
  const encoder = new TextEncoder();
  const write = (text: string) => marked.enqueue(encoder.encode(text));
  const events = new EventSourceParserStream({
    onRetry: (milliseconds) => write(`retry: ${milliseconds}\n`),
  });
  const texts = new TransformStream<EventSourceMessage, Uint8Array>({
    start(controller) {
      marked = controller;
    },
    transform({ id, event, data }) {
      if (id !== undefined) write(`id: ${id}\n`);
      if (event) write(`event: ${event}\n`);
      write(`data: ${markLongNumbers(data).replaceAll('\n', '\ndata: ')}\n\n`);
    },
  });
  return body.pipeThrough(new TextDecoderStream()).pipeThrough(events).pipeThrough(texts);
}

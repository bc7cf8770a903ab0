import type { Duplex } from 'node:stream';
import { type KeyValueRow, messageOf, type RequestState } from '@pelmor/contract';
import { valueToText } from '../../capture/valueToText';
import { readLiteral } from '../../variables/literalText';
import type { ReplaceVariables } from '../../variables/unresolvedVariables';
import { fillBody, fillQuery } from '../request/fillBody';
import { fillAddress, fillRows, urlEncoded, urlEncodedFields } from '../request/resolveRequest';

/** Gives what fills the texts of a request for which a script has set these variables. */
export type CreateReplacer = (
  scriptVariables: Record<string, unknown>,
) => ReplaceVariables | Promise<ReplaceVariables>;

/** Whether a text is a JSON object or list once its references have values. */
function isJson(text: string): boolean {
  try {
    return typeof JSON.parse(text.replace(/\{\{[^{}]*\}\}/g, '0')) === 'object';
  } catch {
    return false;
  }
}

/** What has no value yet stays: the script may be about to set it. */
const fillKnown = (rows: readonly KeyValueRow[] | undefined, replace: ReplaceVariables) =>
  fillRows(rows, replace, (_, row) => row);

const isForm = ({ contentType, bodyParams = [] }: RequestState): boolean =>
  contentType === urlEncoded && bodyParams.length > 0;

async function fillSentBody(request: RequestState, replace: ReplaceVariables): Promise<string> {
  const { method, body, bodyParams } = request;
  if (isForm(request))
    return `${new URLSearchParams(urlEncodedFields(await fillKnown(bodyParams, replace)))}`;
  // It goes out without its text.
  if (method?.trim().toUpperCase() === 'GET') return '';
  const types = request.headers?.filter(({ key }) => /^content-type$/i.test(key));
  return fillBody(valueToText(body ?? ''), { ...request, headers: await fillKnown(types, replace) }, replace);
}

/** The address as it is sent, with all its parameters. */
async function fillSentAddress(request: RequestState, replace: ReplaceVariables): Promise<string> {
  const query = await fillKnown(request.queryParams, replace);
  const path = await fillKnown(request.pathParams, replace);
  const address = readLiteral(await fillAddress(request, replace, query, path));
  const url = URL.parse(address);
  // A login and a fragment stay here.
  return url ? `${url.protocol}//${url.host}${url.pathname}${url.search}` : address;
}

/** Why a server may have refused what a script has signed: it has resolved these empty texts. Null stands for the body. */
function describeEmpty(texts: ReadonlySet<string | null>, request: RequestState): string | undefined {
  if (isForm(request))
    return texts.has('') && !texts.has(null)
      ? "The script has resolved an empty text. For this form's body, call pelmor.env.resolve() without a text."
      : undefined;
  const hasFiles = request.binary || request.bodyParams?.length;
  return hasFiles && texts.size > 0
    ? "pelmor.env.resolve() can't give files and multipart forms: the script got an empty text."
    : undefined;
}

/**
 * Answers `pelmor.env.resolve`: the script writes a line of JSON, with a text, or null for the body, and the variables that
 * it has set so far. It waits for one with the text as the sender would fill it. What is returned tells of texts that were empty.
 */
export function answerScript(
  pipe: Duplex,
  request: RequestState = { url: '' },
  createReplacer: CreateReplacer = () => (text) => text,
): () => string | undefined {
  const body = valueToText(request.body ?? '');
  const emptyTexts = new Set<string | null>();

  async function fill(text: string | null, replace: ReplaceVariables) {
    if (text === null || text === body) return fillSentBody(request, replace);
    if (text === request.url) return fillSentAddress(request, replace);
    if (request.protocolType === 'graphql' && body.startsWith(`{"query":${JSON.stringify(text)}`))
      return fillQuery(text, replace);
    // A short body, such as "id", may be a part of a reference's name, which holds no brace.
    const around: string[] = body.includes('{') ? text.split(body) : [text];
    const filled = await Promise.all(around.map((piece) => replace(piece, isJson(text))));
    return filled.join(around.length > 1 ? await fillSentBody(request, replace) : '');
  }
  async function answer(question: string) {
    const { text, variables } = JSON.parse(question);
    // It may be an unset variable. Taken for a form's body, which is empty, too, it would be filled with the whole form.
    if (!text) emptyTexts.add(text);
    if (text === '') return { text };
    const replace = await createReplacer({ ...request.metadata?.scriptVariables, ...variables });
    return { text: readLiteral(await fill(text, replace)) };
  }
  const question: Buffer[] = [];
  pipe.on('data', async (piece: Buffer) => {
    question.push(piece);
    if (piece.at(-1) !== 10) return;
    const reply = await answer(`${Buffer.concat(question.splice(0))}`).catch((error) => ({
      error: messageOf(error),
    }));
    pipe.write(`${JSON.stringify(reply)}\n`);
  });
  // The script may be ended while it waits.
  pipe.on('error', () => {});
  return () => describeEmpty(emptyTexts, request);
}

import type { Duplex } from 'node:stream';
import { messageOf, type RequestState } from '@pelmor/contract';
import { valueToText } from '../../capture/valueToText';
import { readLiteral } from '../../variables/literalText';
import { type ReplaceVariables, resolveRequestRow } from '../../variables/unresolvedVariables';
import { fillBody } from '../request/fillBody';
import { formFields, urlEncoded } from '../request/resolveRequest';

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

/** The body as it is sent. What has no value yet stays: the script may be about to set it. */
async function fillSentBody(request: RequestState, replace: ReplaceVariables): Promise<string> {
  const { body, contentType, bodyParams = [], headers = [] } = request;
  if (contentType === urlEncoded && bodyParams.length > 0) {
    const rows = bodyParams.map(async (row) => {
      const filled = await resolveRequestRow(row, replace).catch(() => row);
      return filled?.key ? [{ ...row, ...filled }] : [];
    });
    return `${new URLSearchParams(formFields((await Promise.all(rows)).flat()))}`;
  }
  const types = headers
    .filter(({ key }) => /^content-type$/i.test(key))
    .map(async (row) => ({ ...row, value: await replace(row.value) }));
  return fillBody(valueToText(body ?? ''), { ...request, headers: await Promise.all(types) }, replace);
}

/**
 * Answers `pelmor.env.resolve`: the script writes a line of JSON, with a text and the variables that it has set so far,
 * and waits for one with the text as the sender would fill it.
 */
export function answerScript(
  pipe: Duplex,
  request: RequestState = { url: '' },
  createReplacer: CreateReplacer = () => (text) => text,
): void {
  const body = valueToText(request.body ?? '');

  async function answer(question: string) {
    const { text, variables } = JSON.parse(question);
    const replace = await createReplacer({ ...request.metadata?.scriptVariables, ...variables });
    // The body of a form is empty.
    if (text === body) return fillSentBody(request, replace);
    // A body without references is sent as it stands, and a short one may be a part of a reference's name.
    const around: string[] = body.includes('{{') ? text.split(body) : [text];
    const filled = await Promise.all(around.map((piece) => replace(piece, isJson(piece))));
    return filled.join(around.length > 1 ? await fillSentBody(request, replace) : '');
  }
  const question: Buffer[] = [];
  pipe.on('data', async (piece: Buffer) => {
    question.push(piece);
    if (piece.at(-1) !== 10) return;
    const reply = await answer(`${Buffer.concat(question.splice(0))}`).then(
      (text) => ({ text: readLiteral(text) }),
      (error) => ({ error: messageOf(error) }),
    );
    pipe.write(`${JSON.stringify(reply)}\n`);
  });
  // The script may be ended while it waits.
  pipe.on('error', () => {});
}

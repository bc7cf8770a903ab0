import type { Duplex } from 'node:stream';
import { messageOf, type RequestState } from '@pelmor/contract';
import { readLiteral } from '../../variables/literalText';
import type { ReplaceVariables } from '../../variables/unresolvedVariables';
import { fillBody } from '../request/fillBody';

/** Gives what fills the texts of a request for which a script has set these variables. */
export type CreateReplacer = (
  scriptVariables: Record<string, unknown>,
) => ReplaceVariables | Promise<ReplaceVariables>;

/**
 * Answers `pelmor.env.resolve`: the script writes a line of JSON, with a text and the variables that it has set so far,
 * and waits for one with the text as the sender would fill it.
 */
export function answerScript(
  pipe: Duplex,
  request: Partial<RequestState> = {},
  createReplacer: CreateReplacer = () => (text) => text,
): void {
  async function answer(question: string) {
    const { text, variables } = JSON.parse(question);
    const replace = await createReplacer({ ...request.metadata?.scriptVariables, ...variables });
    const types = (request.headers ?? []).filter(({ key }) => /^content-type$/i.test(key));
    const headers = await Promise.all(
      types.map(async (row) => ({ ...row, value: await replace(row.value) })),
    );
    return { text: readLiteral(await fillBody(text, { ...request, headers }, replace)) };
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
}

import { parseExactJson } from '@pelmor/engine';
import { messageOf } from '../../log/appLogger';

/** The record that a payload stands for. Long whole numbers become texts, which the serializer reads digit by digit. */
export function readGrpcMessage(payload: unknown): object {
  const message = typeof payload === 'string' ? parse(payload.trim() || '{}') : (payload ?? {});
  if (typeof message !== 'object' || message === null || Array.isArray(message))
    throw new Error('The message must be a JSON object.');
  return message;
}

function parse(text: string): unknown {
  try {
    const longAsText = (_key: string, value: unknown) => (typeof value === 'bigint' ? String(value) : value);
    return JSON.parse(JSON.stringify(parseExactJson(text), longAsText));
  } catch (failure) {
    throw new Error(`The message is not valid JSON: ${messageOf(failure)}`);
  }
}

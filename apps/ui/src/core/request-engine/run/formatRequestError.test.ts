import { expect, test } from 'vitest';
import { formatRequestError } from './formatRequestError';

const error = (message: string, fields: object = {}) => Object.assign(new Error(message), fields);

test.each([
  [error('x', { code: 'ENOTFOUND' }), /^Could not resolve the domain name\. Check your URL\.\n\n.+/],
  [error('connection failed: ECONNREFUSED'), /^Connection refused by the server\.\n\n.+/],
  [error('x', { response: { status: 404 } }), /^Client error \(404\): Bad Request\n\nCheck your request/],
  [error('x', { response: { status: 503, statusText: 'Busy' } }), /^Server error \(503\): Busy\n\n/],
  [error('socket timeout', { response: { status: 302 } }), /^Request timed out\.\n\nThe server took/],
  [error('x', { name: 'AbortError' }), /^Request was cancelled\.$/],
  [error('Aborted'), /^Aborted$/],
  [error('unknown certificate'), /^SSL\/TLS error: unknown certificate\n\n/],
  ['as it is', /^as it is$/],
])('%s', (given, text) => expect(formatRequestError(given)).toMatch(text));

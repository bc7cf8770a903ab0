/*
 * Sends pasted texts through the store and the import dialog, then reads the resulting command
 * back as a single request without notes.
 */
import { readCurl } from '@pelmor/engine';
import { expect, test } from 'vitest';
import { useImportDialogStore } from '../import/useImportDialogStore';
import { convertPasted, useStartStore } from './startActions';

// In the second row the apostrophe turns into %27, because the address gets wrapped in single
// quotes.
test.each([
  ['https://a.test/b?c=1&d=2', 'https://a.test/b?c=1&d=2'],
  ["https://a.test/b?$top=1|2;c=(d)&e=it's", 'https://a.test/b?$top=1|2;c=(d)&e=it%27s'],
  ['a.test -H "b: c"', 'a.test'],
  ['$ curl a.test', 'a.test'],
])('the pasted text %s becomes a request to %s', (pasted, url) => {
  useStartStore.setState({ pasted });
  convertPasted();
  const reading = readCurl(useImportDialogStore.getState().initialCurl ?? '', (request) => request.url);
  expect(reading).toMatchObject({ requests: [url], notes: [] });
});

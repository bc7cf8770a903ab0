import { beforeEach, expect, test } from 'vitest';
import { getBody, keepBody } from './responseBodies';
import { useResponseStore } from './responseStore';

const store = useResponseStore.getState;
const responseAt = (sectionIndex: number) => ({
  type: 'doc',
  content: [{ type: 'paragraph' }, { type: 'response-doc', attrs: { sectionIndex } }],
});
beforeEach(() => store().clearAllResponses());

test('each tab waits by itself, and frees its bodies when it sends again', () => {
  store().setLoading(true, 'a');
  store().setLoading(true, 'b');
  const bodyId = keepBody('a', new Uint8Array(1));
  store().setResponse('a', responseAt(2), null);
  expect(store()).toMatchObject({ loadingTabs: ['b'], isLoading: true, currentRequestTabId: 'b' });
  store().setError('b', 'failed', { sectionIndex: 1 });
  expect(store()).toMatchObject({
    isLoading: false,
    responses: { a: { 2: { error: null } }, b: { 1: { error: 'failed' } } },
  });

  store().setLoading(true, 'b');
  expect(getBody(bodyId)).toBeDefined();
  store().setLoading(true, 'a');
  expect([getBody(bodyId), store().getResponse('a')]).toEqual([undefined, null]);
});

test('responses follow their sections, those of linked files too, and go with a deleted one', () => {
  const documents = [0, 1, 1.001, 2].map(responseAt);
  for (const document of documents) store().setResponse('a', document, null);
  store().renumberResponses(
    'a',
    new Map([
      [1, 10],
      [2, 1],
    ]),
  );
  const entries = store().getResponsesForTab('a');
  expect(entries.map(({ sectionIndex, response }) => [sectionIndex, response.responseDoc])).toEqual([
    [1, documents[3]],
    [10, documents[1]],
    [10.001, documents[2]],
  ]);
});

test('the place in a response is kept for its section alone', () => {
  const { keepScrollOfSection, setResponsePanelScrollForTab, getResponsePanelScrollForTab } = store();
  expect(keepScrollOfSection('a', 1)).toBe(true);
  setResponsePanelScrollForTab('a', 50);
  expect([keepScrollOfSection('a', 1), getResponsePanelScrollForTab('a')]).toEqual([true, 50]);
  expect([keepScrollOfSection('a', 2), getResponsePanelScrollForTab('a')]).toEqual([false, 0]);
});

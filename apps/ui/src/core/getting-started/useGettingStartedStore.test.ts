/*
 * Checks how much of a stored record survives, depending on the version it was written with. Each
 * expected object lists just what differs from fresh, the state with nothing restored.
 */
import { expect, test } from 'vitest';
import { GETTING_STARTED_STEPS } from './gettingStartedSteps';
import { restoreProgress } from './useGettingStartedStore';

/**
 * The id gone is not a step, so restoring has to drop it from done and, in the last row, from
 * tipStep.
 */
const state = { done: { send: true, gone: true }, visible: true, expanded: true, tipStep: 'send' };
const all = Object.fromEntries(GETTING_STARTED_STEPS.map(({ id }) => [id, true]));
const fresh = { done: {}, visible: false, expanded: false, tipStep: null, tipDone: false };

test.each([
  [null, {}],
  [{ version: 1, state }, { visible: true }],
  [
    { version: 2, state },
    { visible: true, done: { send: true } },
  ],
  [
    { version: 3, state },
    { ...state, done: { send: true }, tipDone: true },
  ],
  [{ version: 3, state: { ...state, done: all, tipStep: 'gone' } }, { done: all }],
])('stored progress %#', (stored, expected) =>
  expect(restoreProgress(stored)).toEqual({ ...fresh, ...expected }),
);

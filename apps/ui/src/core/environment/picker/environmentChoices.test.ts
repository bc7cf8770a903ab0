import type { EnvLoadResult } from '@pelmor/contract';
import { FuzzyPatternMatcher } from '@pelmor/matching';
import { expect, it } from 'vitest';
import { environmentChoices, profileChoices, rankGroups } from './environmentChoices';

const loaded: EnvLoadResult = {
  activeEnv: null,
  activeProfile: null,
  data: {},
  order: ['pre-release-old', '2', 'live', '/products/api/eu/.env', '/products/api-v2/.env', 'shop/local'],
  displayNames: { live: 'Production' },
  sourcePaths: { 'shop/local': 'shop' },
  sourceProfiles: { 'shop/local': 'default' },
};

it('lists environments in the order of their files, with where they are', () => {
  expect(environmentChoices(loaded, '/products/api').map(({ label, hint }) => [label, hint])).toEqual([
    ['None', 'No environment variables'],
    ['pre-release-old', undefined],
    ['2', undefined],
    ['Production', 'live'],
    ['.env', 'eu/.env'],
    ['.env', '/products/api-v2/.env'],
    ['local', 'shop'],
  ]);
});

it.each([
  ['default', ['', 'shop/local']],
  ['eu', ['']],
])("narrows to a nested project's profile %s", (profile, keys) => {
  const nested = { projectPath: '/products/api/shop', relPath: 'shop', profile };
  expect(environmentChoices(loaded, '/products/api', nested).map(({ key }) => key)).toEqual(keys);
});

it("finds by display name, not by the project's own path, and puts the group with the best match first", () => {
  const groups = [
    { choices: profileChoices(['default', 'eu'], {}, 'default') },
    { choices: environmentChoices({ ...loaded, order: loaded.order.slice(0, 4) }, '/products/api') },
  ];
  const ranked = rankGroups(groups, new FuzzyPatternMatcher('* prod'));
  expect(ranked.map(({ choices }) => choices.map(({ label }) => label))).toEqual([
    ['Production'],
    ['default'],
  ]);
});

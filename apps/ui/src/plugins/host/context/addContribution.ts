import { type ContributionLists, usePluginStore } from '../../usePluginStore';
import type { PluginScope } from './PluginScope';

export const withoutItem = <Item>(items: Item[], item: unknown): Item[] =>
  items.filter((other) => other !== item);

/** Adds an item to a list of the plugin store with that list's action, for as long as the plugin is loaded. */
export function addContribution<List extends keyof ContributionLists>(
  scope: PluginScope,
  list: List,
  add: (item: ContributionLists[List][number]) => void,
  item: ContributionLists[List][number],
): void {
  scope.register(`"${item.id}" in ${list}`, () => {
    add(item);
    return () => usePluginStore.setState((store) => ({ [list]: withoutItem<unknown>(store[list], item) }));
  });
}

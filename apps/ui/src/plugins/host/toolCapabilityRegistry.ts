import { create } from 'zustand';
import type { Unregister } from '../Registry';

/** The latest provider holds. Plugins offer it to each other; the page itself never reads it. */
const useProviders = create<{ providers: unknown[] }>()(() => ({ providers: [] }));

export function setToolCapabilityProvider(provider: unknown): Unregister {
  useProviders.setState(({ providers }) => ({ providers: [...providers, provider] }));
  return () =>
    useProviders.setState(({ providers }) => ({
      providers: providers.filter((other) => other !== provider),
    }));
}

export const getToolCapabilityProvider = () => useProviders.getState().providers.at(-1);
export const useToolCapabilityProvider = () => useProviders(({ providers }) => providers.at(-1));

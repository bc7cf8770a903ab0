import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

/**
 * Like `lazy`, for a component that must show at once when it has been preloaded. `lazy` suspends even then, and React
 * holds back what follows a suspension for 300 ms.
 */
export function preloadable<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let Loaded: ComponentType<Props> | undefined;
  const preload = async () => {
    Loaded ??= (await load()).default;
  };
  function Preloadable(properties: Props): ReactNode {
    const [, setIsLoaded] = useState(Loaded !== undefined);
    useEffect(() => void preload().then(() => setIsLoaded(true)), []);
    return Loaded && <Loaded {...properties} />;
  }
  return Object.assign(Preloadable, { preload });
}

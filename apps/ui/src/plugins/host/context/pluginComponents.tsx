import type { IconComponent } from '@pelmor/sdk/ui';
import { type ComponentType, isValidElement } from 'react';
import { NamedIcon } from '../../../core/elements/NamedIcon';

/** A function, or what `memo`, `lazy` and `forwardRef` return. */
export function isPluginComponent(value: unknown): value is ComponentType {
  if (typeof value === 'function') return true;
  return typeof value === 'object' && value !== null && '$$typeof' in value && !isValidElement(value);
}

export function resolvePluginIcon(icon: unknown): IconComponent | undefined {
  if (isPluginComponent(icon)) return icon as IconComponent;
  if (isValidElement(icon)) return () => icon;
  if (typeof icon === 'string' && icon) return ({ size }) => <NamedIcon name={icon} size={size} />;
  return undefined;
}

/** Puts the plugin's id into the component stack of a render error, where `findCulpritPlugins` looks for it. */
export function ownedComponent<Properties extends object>(
  pluginId: string,
  Component: ComponentType<Properties>,
): ComponentType<Properties> {
  const displayName = `PelmorPlugin_${pluginId}`;
  const Owned = (properties: Properties) => <Component {...properties} />;
  // A built page makes its component stacks from the names of the functions.
  Object.defineProperty(Owned, 'name', { value: displayName });
  return Object.assign(Owned, { displayName });
}

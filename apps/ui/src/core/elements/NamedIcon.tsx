import { Blocks, type LucideIcon } from 'lucide-react';
import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

type IconSet = Record<string, LucideIcon>;
let loaded: IconSet | null = null;

interface NamedIconProps {
  name: string | undefined;
  size?: number;
  /** For a name that the icon set lacks. */
  fallback?: ReactNode;
}

/** An icon by its name in the icon set, such as "Pilcrow" or "SquareCode". */
export function NamedIcon({ name, size = 14, fallback = null }: NamedIconProps): ReactNode {
  const [icons, setIcons] = useState(loaded);
  useEffect(() => {
    if (icons || !name) return;
    void import('./iconSet').then((module) => {
      loaded = module.icons;
      setIcons(loaded);
    });
  }, [icons, name]);
  if (!name) return fallback;
  if (!icons) return <span style={{ width: size, height: size }} />;
  const Icon = icons[name];
  return Icon ? <Icon size={size} /> : fallback;
}

/** The icon of a plugin's status bar item: a name or a component. */
export function renderStatusIcon(icon: string | ComponentType<{ size?: number }>, size = 14): ReactNode {
  if (typeof icon === 'string') return <NamedIcon name={icon} size={size} />;
  const Icon = icon;
  return <Icon size={size} />;
}

/** The icon of a plugin's sidebar tab. */
export const resolveCustomTabIcon = (name: string | undefined, size = 14): ReactNode => (
  <NamedIcon name={name} size={size} fallback={<Blocks size={size} />} />
);

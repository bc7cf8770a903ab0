import type { EnvVariables } from '@pelmor/contract';
import type { DetectedSecret, RequestPreview } from './parseCurlPreview';

export interface VariablePlan {
  envLabel: string;
  baseUrlVar: string;
  secretVars: (DetectedSecret & { name: string })[];
}

const BASE_NAMES = { credentials: 'credentials', key: 'apiKey', token: 'apiToken' };

const baseNameOf = ({ kind, label }: DetectedSecret): string =>
  kind === 'field' ? label.replace(/\W+/g, '_').replace(/^_+|_+$/g, '') || 'value' : BASE_NAMES[kind];

/** Gives every value a name that the environment doesn't hold with another value. */
export function planImportedVariables(
  { host, origin, secrets }: RequestPreview,
  target: { label: string; existing: EnvVariables },
): VariablePlan {
  const held = new Map(Object.entries(target.existing));
  const label = host.split('.').find((part) => !/^(www|api)$/i.test(part));
  const prefix = label?.replace(/[^a-z\d]/gi, '').toLowerCase() || 'my';
  const take = (base: string, value: string): string => {
    const prefixed = prefix + base.charAt(0).toUpperCase() + base.slice(1);
    let name = base;
    for (let count = 1; held.has(name) && held.get(name) !== value; count += 1)
      name = count === 1 ? prefixed : prefixed + count;
    held.set(name, value);
    return name;
  };
  return {
    envLabel: target.label,
    baseUrlVar: take('baseUrl', origin),
    secretVars: secrets.map((secret) => ({ ...secret, name: take(baseNameOf(secret), secret.value) })),
  };
}

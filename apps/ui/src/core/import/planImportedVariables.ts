import type { RequestPreview } from './parseCurlPreview';
import type { DetectedSecret } from './referToSecrets';
import type { ImportTarget } from './writeImportedVariables';

export interface VariablePlan {
  envLabel: string;
  /** Absent when the origin stays in the command. */
  baseUrlVar?: string;
  secretVars: (DetectedSecret & { name: string })[];
}

const BASE_NAMES = { credentials: 'credentials', key: 'apiKey', token: 'apiToken' };

const baseNameOf = ({ kind, label }: DetectedSecret): string =>
  kind === 'field' ? label.replace(/\W+/g, '_').replace(/^_+|_+$/g, '') || 'value' : BASE_NAMES[kind];

/**
 * Gives every value a name that no environment holds with another value. Beside an origin that is written out, a secret's
 * name carries the host: any environment may have an `apiToken` of its own, which that host would be sent.
 */
export function planImportedVariables(
  { host, origin, hasOneOrigin, secrets }: RequestPreview,
  { label, environments }: Pick<ImportTarget, 'label' | 'environments'>,
  keepsOrigin = false,
): VariablePlan {
  const planned = new Map<string, string>();
  const isTaken = (name: string, value: string): boolean =>
    (planned.has(name) && planned.get(name) !== value) ||
    environments.some((variables) => Object.hasOwn(variables, name) && variables[name] !== value);
  const part = host.split('.').find((name) => !/^(www|api)$/i.test(name));
  const prefix = part?.replace(/[^a-z\d]/gi, '').toLowerCase() || 'my';
  const take = (base: string, value: string, carriesHost: boolean): string => {
    const prefixed = prefix + base.charAt(0).toUpperCase() + base.slice(1);
    let name = carriesHost ? prefixed : base;
    for (let count = carriesHost ? 2 : 1; isTaken(name, value); count += 1)
      name = count === 1 ? prefixed : prefixed + count;
    planned.set(name, value);
    return name;
  };
  // A host with references stays in the command too.
  const hostStays = keepsOrigin || !hasOneOrigin || host.includes('{');
  return {
    envLabel: label,
    baseUrlVar: keepsOrigin ? undefined : take('baseUrl', origin, false),
    secretVars: secrets.map((secret) => ({
      ...secret,
      name: take(baseNameOf(secret), secret.value, hostStays),
    })),
  };
}

/*
 * Converts a proxy between its stored entry and the text fields of the dialog, and validates the
 * text in between. `proxyEntry` does not check anything itself, so the form has to pass
 * `validateProxyForm` first.
 */
import type { ProxyEntry } from '@pelmor/contract';

export type ProxyTextField = 'name' | 'host' | 'port' | 'username' | 'password' | 'excludedDomains';
export type ProxyForm = Record<ProxyTextField, string> & { auth: boolean };
export type ProxyErrors = Partial<Record<ProxyTextField, string>>;

export const proxyForm = (entry?: ProxyEntry): ProxyForm => ({
  name: entry?.name ?? '',
  host: entry?.host ?? '',
  port: String(entry?.port ?? 8080),
  auth: entry?.auth ?? false,
  username: entry?.username ?? '',
  password: entry?.password ?? '',
  excludedDomains: entry?.excludedDomains?.join(', ') ?? '',
});

/**
 * Text that is no number becomes 0 and fails the range check; NaN would pass it, since both of its
 * comparisons are false.
 */
const portOf = (form: ProxyForm): number => Number.parseInt(form.port, 10) || 0;

/** Empty when the form can be saved. */
export function validateProxyForm(form: ProxyForm): ProxyErrors {
  // Keys are added in the order of the fields in the dialog, which the focus after a failed submit
  // relies on.
  const errors: ProxyErrors = {};
  if (!form.name.trim()) errors.name = 'Name is required';
  if (!form.host.trim()) errors.host = 'Host is required';
  if (portOf(form) < 1 || portOf(form) > 65_535) errors.port = 'Port must be between 1 and 65535';
  if (form.auth && !form.username.trim())
    errors.username = 'Username is required when authentication is enabled';
  if (form.auth && !form.password.trim())
    errors.password = 'Password is required when authentication is enabled';
  return errors;
}

export function proxyEntry(id: string, form: ProxyForm): ProxyEntry {
  // " a.test,, *.b " becomes "a.test" and "*.b". When nothing remains, the key is left out of the
  // entry.
  const excludedDomains = form.excludedDomains
    .split(',')
    .map((domain) => domain.trim())
    .filter(Boolean);
  return {
    id,
    name: form.name.trim(),
    host: form.host.trim(),
    port: portOf(form),
    auth: form.auth,
    // Blanks may be part of a password.
    ...(form.auth && { username: form.username.trim(), password: form.password }),
    ...(excludedDomains.length > 0 && { excludedDomains }),
  };
}

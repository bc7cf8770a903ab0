import { credentialMask, isCredentialHeader } from '../credentialHeaders';

type IsCredential = (name: string) => boolean;
type Hide = (text: string) => string;

/** Short values, such as "true", would be found everywhere in a report. */
export const canBeFound = (secret: string): boolean => !/^(.{0,4}|false)$/s.test(secret.trim());

/**
 * The rules by which a request's credentials are masked, in a report and in the window. `credentialNames` are the
 * headers and parameters that hold one though their names don't say so; `secrets` are the values of `findSecrets`.
 */
export function maskerOf(credentialNames: readonly string[] = [], secrets: readonly string[] = []) {
  const isCredential: IsCredential = (name) => isCredentialHeader(name) || credentialNames.includes(name);
  const text = hiderOf(secrets);
  return {
    isCredential,
    text,
    url: (url: string) => text(maskUrl(url, isCredential)),
    header: (name: string, value: string) => (isCredential(name) ? credentialMask : text(value)),
    /**
     * Errors name the address that failed, and those of HTTP clients may quote the request. They may hold an answer of
     * any length, so each search has its limit. Installed plugins call it by this name.
     */
    urlsIn: (error: string) =>
      error
        .replace(/[a-z][a-z0-9+.-]{0,30}:\/\/\S+/gi, (url) => maskUrl(url, isCredential))
        .replace(authorization, `$1 ${credentialMask}`),
  };
}

/** As plugins make it from a secret. "Basic authentication" and `Bearer realm="a"` are none. */
const authorization = /\b(Basic|Bearer) (?!\w+=")(?=[\w+/.~-]*[a-z\d][A-Z\d])[\w+/.~-]{8,}=*/g;

/** Masks the given values, also where they are encoded for an address or for JSON. */
function hiderOf(secrets: readonly string[]): Hide {
  let forms: string[] | undefined;
  return (text) => {
    // Most results have no text to mask.
    forms ??= formsOf(secrets);
    return forms.reduce((masked, form) => masked.replaceAll(form, credentialMask), text);
  };
}

const formsOf = (secrets: readonly string[]) =>
  // The line break at the end of a file isn't sent with its secret.
  [...new Set(secrets.map((secret) => secret.trim()))]
    .filter(canBeFound)
    .flatMap((secret) =>
      // Most tokens look the same everywhere, and each result of a run is masked.
      /^[\w.-]+$/.test(secret)
        ? secret
        : [
            secret,
            // Half of a surrogate pair can't be encoded.
            encodeURIComponent(secret.replace(/\p{Cs}/gu, '\uFFFD')),
            JSON.stringify(secret).slice(1, -1),
          ],
    )
    // One that begins with another would keep its end.
    .sort((left, right) => right.length - left.length);

/** API keys and tokens travel in the query too, and before the host: as a password, or as a user without one. */
function maskUrl(url: string, isCredential: IsCredential): string {
  return url
    .replace(/^([a-z][a-z0-9+.-]*:\/\/)([^/?#:@]*)(:[^/?#@]*)?@/i, (_, scheme, user, password = ':') =>
      password === ':' ? `${scheme}${credentialMask}@` : `${scheme}${user}:${credentialMask}@`,
    )
    .replace(/([?&])([^=&#]{0,1000})=([^&#]+)/g, (pair, start, name) =>
      isCredential(decoded(name)) || /signature|^(sig|code|jwt|pwd|pass)$/i.test(name)
        ? `${start}${name}=${credentialMask}`
        : pair,
    );
}

function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

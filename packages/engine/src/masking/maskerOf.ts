import { credentialMask, isCredentialHeader } from '../credentialHeaders';
import { hiderOf } from './hiderOf';
import { maskFields } from './secretFields';
import { decodeAddress } from './unescapeText';

type IsCredential = (name: string) => boolean;

/**
 * The rules by which a request's credentials are masked, in a report and in the window. `credentialNames` are the
 * headers and parameters that hold one though their names don't say so; `secrets` are the values of `findSecrets`.
 */
export function maskerOf(credentialNames: readonly string[] = [], secrets: readonly string[] = []) {
  const isCredential: IsCredential = (name) => isCredentialHeader(name) || credentialNames.includes(name);
  // Before fields and parameters are masked, which would end at a "&" or a quote within a secret. One that is itself a name,
  // such as "password", is hidden after them: they are found by their names.
  const hideWhole = hiderOf(secrets.filter((secret) => !isCredential(secret)));
  const hideNames = hiderOf(secrets.filter(isCredential));
  const text = (shown: string) => hideNames(hideWhole(shown));
  /**
   * Errors name the address that failed, and those of HTTP clients may quote the request. They may hold an answer of
   * any length, so each search has its limit. Installed plugins call it by this name.
   */
  const urlsIn = (error: string) =>
    error
      .replace(/(?<![a-z])[a-z][a-z0-9+.-]{0,30}:\/\/[^\s"<>]+/gi, (url) => maskUrl(url, isCredential))
      .replace(authorization, `$1 ${credentialMask}`);
  return {
    isCredential,
    text,
    url: (url: string) => hideNames(maskUrl(hideWhole(url), isCredential)),
    header: (name: string, value: string) => (isCredential(name) ? credentialMask : text(value)),
    /** The body of a request. */
    body: (body: string) => hideNames(urlsIn(maskFields(hideWhole(body), true))),
    urlsIn,
    /** What a server, a script or a plugin said, in which anything may be quoted. */
    message(message: string): string {
      const found = new Set<string>();
      const masked = hideNames(urlsIn(maskFields(hideWhole(message), false, found)));
      return found.size > 0 ? hiderOf([...found])(masked) : masked;
    },
  };
}

/** As plugins make it from a secret. "Basic authentication" and `Bearer realm="a"` are none. */
const authorization = /\b(Basic|Bearer) (?![a-z_]+=")(?=[\w+/.~-]{0,99}[a-z\d][A-Z\d])[\w+/.~-]{8,9999}=*/g;

/** API keys and tokens travel in the query too, and before the host: as a password, or as a user without one. */
function maskUrl(url: string, isCredential: IsCredential): string {
  return url
    .replace(/^([a-z][a-z0-9+.-]*:\/\/)([^/?#:@]*)(:[^/?#@]*)?@/i, (_, scheme, user, password = ':') =>
      password === ':' ? `${scheme}${credentialMask}@` : `${scheme}${user}:${credentialMask}@`,
    )
    .replace(/([?&])([^=&#]{0,1000})=([^&#]+)/g, (pair, start, name) =>
      isCredential(decodeAddress(name)) || /signature|^(sig|code|pwd|pass)$/i.test(name)
        ? `${start}${name}=${credentialMask}`
        : pair,
    );
}

import { credentialMask, isCredentialHeader } from '../credentialHeaders';
import { encodeFormField } from '../curl/fields';
import { isReadable, maskFields } from './secretFields';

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
    url: (url: string) => text(maskUrl(url, isCredential)),
    header: (name: string, value: string) => (isCredential(name) ? credentialMask : text(value)),
    /** The body of a request. */
    body: (body: string) => text(urlsIn(maskFields(body, true))),
    urlsIn,
    /** What a server, a script or a plugin said, in which anything may be quoted. */
    message(message: string): string {
      const found = new Set<string>();
      const masked = text(urlsIn(maskFields(message, false, found)));
      return found.size > 0 ? hiderOf([...found])(masked) : masked;
    },
  };
}

/** As plugins make it from a secret. "Basic authentication" and `Bearer realm="a"` are none. */
const authorization = /\b(Basic|Bearer) (?![a-z_]+=")(?=[\w+/.~-]{0,99}[a-z\d][A-Z\d])[\w+/.~-]{8,9999}=*/g;

/** Masks the given values, also where they are encoded for an address, a form, JSON or a web page. */
function hiderOf(secrets: readonly string[]): Hide {
  let forms: (string | RegExp)[] | undefined;
  return (text) => {
    // Most results have no text to mask.
    forms ??= formsOf(secrets);
    return forms.reduce<string>((masked, form) => masked.replaceAll(form, credentialMask), text);
  };
}

function formsOf(secrets: readonly string[]): (string | RegExp)[] {
  // Scripts and servers write the lines of a key in many ways.
  const lines = secrets.flatMap((secret) => secret.split(/\s*\n\s*/));
  const found = [...new Set(lines.map((line) => line.trim()))].filter(canBeFound);
  const whole = found.flatMap((secret) =>
    // Most tokens look the same everywhere, and each result of a run is masked.
    /^[\w.-]+$/.test(secret)
      ? secret
      : [
          secret,
          // Half of a surrogate pair can't be encoded.
          encodeURIComponent(secret.replace(/\p{Cs}/gu, '\uFFFD')),
          encodeFormField(secret),
          inJson(secret),
          inJson(inJson(secret)),
          secret.replace(/[&<>"]/g, (sign) => markup[sign] ?? sign),
        ],
  );
  // One that begins with another would keep its end.
  return [
    ...whole.sort((left, right) => right.length - left.length),
    ...found.filter(isToken).map(shortened),
  ];
}

const inJson = (text: string) => JSON.stringify(text).slice(1, -1);
const markup: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** One whose first letters are found nowhere else. */
const isToken = (secret: string) => /^[\w+/=.~-]{20,}$/.test(secret) && !isReadable(secret.slice(0, 12));

/** The messages of assertions cut long texts. */
const shortened = (token: string) =>
  new RegExp(`${token.slice(0, 12).replace(/[+/.]/g, '\\$&')}[\\w+/=.~-]*`, 'g');

/** API keys and tokens travel in the query too, and before the host: as a password, or as a user without one. */
function maskUrl(url: string, isCredential: IsCredential): string {
  return url
    .replace(/^([a-z][a-z0-9+.-]*:\/\/)([^/?#:@]*)(:[^/?#@]*)?@/i, (_, scheme, user, password = ':') =>
      password === ':' ? `${scheme}${credentialMask}@` : `${scheme}${user}:${credentialMask}@`,
    )
    .replace(/([?&])([^=&#]{0,1000})=([^&#]+)/g, (pair, start, name) =>
      isCredential(decoded(name)) || /signature|^(sig|code|pwd|pass)$/i.test(name)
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

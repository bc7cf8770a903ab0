import { credentialMask, isCredentialHeader } from '../credentialHeaders';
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
    body: (body: string) => urlsIn(maskFields(text(body), true)),
    urlsIn,
    /** What a server, a script or a plugin said, in which anything may be quoted. */
    message(message: string): string {
      const found = new Set<string>();
      // Whole, before their parts are judged.
      const masked = urlsIn(maskFields(text(message), false, found));
      return found.size > 0 ? hiderOf([...found])(masked) : masked;
    },
  };
}

/** As plugins make it from a secret. "Basic authentication" and `Bearer realm="a"` are none. */
const authorization = /\b(Basic|Bearer) (?![a-z_]+=")(?=[\w+/.~-]{0,99}[a-z\d][A-Z\d])[\w+/.~-]{8,9999}=*/g;

/** Masks the given values, also where they are encoded for an address, a form, JSON or a web page. */
function hiderOf(secrets: readonly string[]): Hide {
  let hiders: Hide[] | undefined;
  return (text) => {
    // Most results have no text to mask.
    hiders ??= hidersOf(secrets);
    return hiders.reduce((masked, hide) => hide(masked), text);
  };
}

function hidersOf(secrets: readonly string[]): Hide[] {
  // Scripts and servers write the lines of a key in many ways. An expression for a whole file would be too long.
  const lines = secrets.flatMap((secret) => secret.match(/(?:\w+|.){1,1000}/gu) ?? []);
  const found = [...new Set(lines.map((line) => line.trim()))].filter(canBeFound);
  // One that begins with another would keep its end.
  found.sort((left, right) => right.length - left.length);
  return [...found.map(hideInAnyForm), ...found.filter(isToken).map(hideShortened)];
}

function hideInAnyForm(secret: string): Hide {
  // They look the same in every form, and each result of a run is masked.
  const words = secret.split(/\W+/);
  return (text) =>
    words.every((word) => text.includes(word))
      ? text.replace(new RegExp(secret.replace(/\W/gu, formsOfSign), 'g'), credentialMask)
      : text;
}

/** A sign as it is, and as addresses, forms, JSON and web pages escape it. JSON in JSON has more backslashes. */
function formsOfSign(sign: string): string {
  const code = sign.codePointAt(0) ?? 0;
  const units = sign.split('').map((unit) => `u${hex(unit.charCodeAt(0), 4)}`);
  const bytes = [...new TextEncoder().encode(sign)].map((byte) => `%${hex(byte, 2)}`);
  const forms = [
    `\\\\{0,7}(?:\\${sign}|${units.join('\\\\{1,7}')})`,
    bytes.join(''),
    `&(?:#0*${code}|#x0*${hex(code)}|${markup[sign] ?? ''});`,
  ];
  return `(?:${forms.join('|')}${sign === ' ' ? '|\\+' : ''})`;
}

const markup: Record<string, string> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot', "'": 'apos' };

/** In digits of either case. */
const hex = (value: number, length = 1) =>
  value
    .toString(16)
    .padStart(length, '0')
    .replace(/[a-f]/g, (digit) => `[${digit}${digit.toUpperCase()}]`);

/** One whose first letters are found nowhere else. */
const isToken = (secret: string) => /^[\w+/=.~-]{20,}$/.test(secret) && !isReadable(secret.slice(0, 12));

/** The messages of assertions cut long texts. */
const hideShortened = (token: string): Hide => {
  const start = new RegExp(`${token.slice(0, 12).replace(/[+/.]/g, '\\$&')}[\\w+/=.~-]*`, 'g');
  return (text) => text.replace(start, credentialMask);
};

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

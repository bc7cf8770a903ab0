import { credentialMask, isCredentialHeader } from '../credentialHeaders';
import { finderOf } from './finderOf';
import { hidePlaces, type Place } from './hidePlaces';
import { findFields } from './secretFields';
import { decodeAddress } from './unescapeText';

type IsCredential = (name: string) => boolean;

/**
 * The rules by which a request's credentials are masked, in a report and in the window. `credentialNames` are the
 * headers and parameters that hold one though their names don't say so; `secrets` are the values of `findSecrets`.
 * Each rule looks at the text as it came, and what any of them finds is hidden.
 */
export function maskerOf(credentialNames: readonly string[] = [], secrets: readonly string[] = []) {
  const isCredential: IsCredential = (name) => isCredentialHeader(name) || credentialNames.includes(name);
  const findKnown = finderOf(secrets);
  const text = (shown: string) => hidePlaces(shown, findKnown(shown));
  const findInUrls = (shown: string) => [
    ...[...shown.matchAll(address)].flatMap(({ 0: url, index }) => findInUrl(url, isCredential, index)),
    ...[...shown.matchAll(authorization)].map((match) => restOf(match)),
  ];
  return {
    isCredential,
    text,
    url: (url: string) => hidePlaces(url, [...findKnown(url), ...findInUrl(url, isCredential)]),
    header: (name: string, value: string) => (isCredential(name) ? credentialMask : text(value)),
    /** The body of a request. */
    body: (body: string) =>
      hidePlaces(body, [...findKnown(body), ...findFields(body, true), ...findInUrls(body)]),
    /** Errors name the address that failed, and those of HTTP clients may quote the request. Installed plugins call it by this name. */
    urlsIn: (error: string) => hidePlaces(error, [...findKnown(error), ...findInUrls(error)]),
    /** What a server, a script or a plugin said, in which anything may be quoted. */
    message(message: string): string {
      const found = new Set<string>();
      const fields = findFields(message, false, found);
      const quoted = finderOf([...found])(message);
      return hidePlaces(message, [...findKnown(message), ...fields, ...findInUrls(message), ...quoted]);
    },
  };
}

/** Texts may hold an answer of any length, so each search has its limit. */
const address = /(?<![a-z])[a-z][a-z0-9+.-]{0,30}:\/\/[^\s"<>]+/gi;
/** As plugins make it from a secret. "Basic authentication" and `Bearer realm="a"` are none. */
const authorization = /\b((?:Basic|Bearer) )(?=[\w+/.~-]{0,99}[a-z\d][A-Z\d])[\w+/.~-]{8,9999}=*/g;
/** A password, or a user without one. */
const login = /^([a-z][a-z0-9+.-]*:\/\/(?:[^/?#:@]*:(?!@))?)[^/?#@]*(?=@)/gi;
const parameter = /([?&]([^=&#]{0,1000})=)[^&#]+/g;

/** API keys and tokens travel in the query too, and before the host. */
function findInUrl(url: string, isCredential: IsCredential, start = 0): Place[] {
  const parameters = [...url.matchAll(parameter)].filter(
    ([, , name = '']) => isCredential(decodeAddress(name)) || /signature|^(sig|code|pwd|pass)$/i.test(name),
  );
  return [...url.matchAll(login), ...parameters].map((match) => restOf(match, start));
}

/** What a match holds behind its first group. */
const restOf = ({ 0: found, 1: before = '', index }: RegExpExecArray, start = 0): Place => [
  start + index + before.length,
  start + index + found.length,
];

import { isSecretName } from '@pelmor/sdk';

const namedValues = [
  /\b([\w-]{1,64})["']?\s{0,8}[:=,]\s{0,8}["'](?!\{\{)[^"'\n]{3}/g,
  /<([\w:-]{1,64})>[^<{\s]/g,
  /(?:^|[&?])([\w-]{1,64})=[^&{\s]/g,
  /\bname="([\w-]{1,64})"\r?\n/g,
];
const token = /\b(Bearer|Basic) [\w+/.=-]{12}|\beyJ[\w-]{10}|PRIVATE KEY-----/;

/** Whether a body or a script has a literal value under a name like "password", or something that looks like a token. */
export const seemsSecret = (text: string): boolean =>
  token.test(text) ||
  namedValues.some((pattern) =>
    Array.from(text.matchAll(pattern)).some(([, name = '']) => isSecretName(name)),
  );

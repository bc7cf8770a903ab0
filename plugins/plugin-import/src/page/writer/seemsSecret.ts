import { isSecretName, isSecretValue } from '@pelmor/sdk';

const namedValues = [
  /\b([\w-]{1,64})["']?\s{0,8}[:=]\s{0,8}["'](?!\{\{)([^"'\n]{3,64})/g,
  /\(\s{0,8}["']([\w-]{1,64})["']\s{0,8},\s{0,8}["'](?!\{\{)([^"'\n]{3,64})/g,
  /<([\w:-]{1,64})>([^<{\s]{1,64})/g,
  /(?:^|[&?])([\w-]{1,64})=([^&{\s]{1,64})/g,
  /\bname="([\w-]{1,64})"\r?\n\s{0,8}(.{1,64})/g,
];
const namedNumber = /\b([\w-]{1,64})["']?\s{0,8}[:=]\s{0,8}(\d{3,64})\b/g;
const token = /\b(Bearer|Basic) [\w+/.=-]{12}|\beyJ[\w-]{10}|PRIVATE KEY-----/;

/** A "pageKey" holds plain words, an API key hardly ever does. */
const isSecret = (name: string, value: string): boolean =>
  isSecretValue(name, value) && (/\d/.test(value) || isSecretName(name.replace(/key/gi, '')));

/** Whether a body or a script has a literal value under a name like "password", or something that looks like a token. */
export const seemsSecret = (text: string): boolean =>
  token.test(text) ||
  Array.from(text.matchAll(namedNumber)).some(([, name = '', value]) => isSecretValue(name, Number(value))) ||
  namedValues.some((pattern) =>
    Array.from(text.matchAll(pattern)).some(([, name = '', value = '']) => isSecret(name, value)),
  );

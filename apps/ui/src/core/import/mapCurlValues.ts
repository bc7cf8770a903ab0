import {
  aroundReferences,
  type CurlOption,
  encodeFormField,
  formFields,
  isData,
  isForm,
  isSecretValue,
  queryFields,
  type ShellCommand,
  splitAtFirst,
} from '@pelmor/engine';

export interface CurlValues {
  options: CurlOption[];
  input: ShellCommand['input'];
}

export type CurlPlace = 'login' | 'header' | 'cookie' | 'field' | 'json';

/** Gives the text that a value becomes, most often itself. Cookies and fields have their names. */
export type ChangeValue = (value: string, name: string, place: CurlPlace) => string;

export const AUTH_SCHEME = /^(bearer|basic|token)(\s+)(.*)$/is;
export const isAuthorization = (name = '') => name.trim().toLowerCase() === 'authorization';

/** Also in JSON that is broken or holds references outside quotes. */
const JSON_VALUE = /((?<!\\)"[^"\\]*(?:\\.[^"\\]*)*")(\s*:)?|(?<![\w.+-])-?\d[\d.eE+-]*/g;

function decodeJsonText(written: string): string {
  try {
    return JSON.parse(written);
  } catch {
    return written.slice(1, -1);
  }
}

const decodeField = (written: string) => new URLSearchParams(`v=${written}`).get('v') ?? '';

function afterName(text: string, place: CurlPlace, change: ChangeValue): string {
  const [name, value] = splitAtFirst(text, '=');
  return value ? `${name}=${change(value, name.trim(), place)}` : text;
}

const inCookies = (text: string, change: ChangeValue): string =>
  text.replace(/[^;]+/g, (cookie) => afterName(cookie, 'cookie', change));

interface Table {
  read: typeof queryFields;
  encode(text: string): string;
}

const QUERY: Table = { read: queryFields, encode: encodeURIComponent };
const FORM: Table = { read: formFields, encode: encodeFormField };

/** A variable's value is encoded only in a table. Whether there will be one is told by the text that `leave` leaves. */
function inFields(text: string, table: Table, change: ChangeValue, leave: ChangeValue): string {
  const mapped = (decode: (written: string) => string, encode: Table['encode'], changeDecoded: ChangeValue) =>
    text
      .split('&')
      .map((field) => {
        const [key, written] = splitAtFirst(field, '=');
        const value = decode(written ?? '');
        const changed = value && changeDecoded(value, decodeField(key), 'field');
        return changed === value ? field : `${key}=${aroundReferences(changed, encode)}`;
      })
      .join('&');
  return table.read(mapped(decodeField, table.encode, leave))
    ? mapped(decodeField, table.encode, change)
    : mapped(String, String, change);
}

export function mapBodyValues(text: string, change: ChangeValue, leave: ChangeValue): string {
  if (!/^\s*[{[]/.test(text)) return inFields(text, FORM, change, leave);
  let name = '';
  return text.replace(JSON_VALUE, (whole, written?: string, colon?: string) => {
    const value = written ? decodeJsonText(written) : whole;
    if (colon) name = value;
    const isValue = written ? !colon && value !== '' : isSecretValue(name, Number(value));
    const changed = isValue ? change(value, name, 'json') : value;
    if (changed === value) return whole;
    return written ? JSON.stringify(changed) : changed;
  });
}

function inHeader(text: string, change: ChangeValue): string {
  const [, start = '', name = '', value = ''] = /^(([^:]*):\s*)(.*?)\s*$/s.exec(text) ?? [];
  if (!value) return text;
  if (/^\s*cookie\s*$/i.test(name)) return start + inCookies(value, change);
  if (!isAuthorization(name)) return start + change(value, name.trim(), 'header');
  const [, scheme = '', blanks = '', credential = value] = AUTH_SCHEME.exec(value) ?? [];
  return start + scheme + blanks + change(credential, 'Authorization', 'header');
}

/**
 * Changes the whole values that an option holds: the letters of a short key occur in addresses and names too. `leave` takes
 * out all secrets that will leave it.
 */
export function mapCurlValues(option: CurlOption, change: ChangeValue, leave: ChangeValue): string {
  const { name, value } = option;
  if (name === 'user') {
    const [user, password] = splitAtFirst(value, ':');
    // Many services take their key as the user's name, without a password.
    if (password) return `${user}:${change(password, 'Basic auth', 'login')}`;
    return user && change(user, 'Basic auth', 'login') + value.slice(user.length);
  }
  if (name === 'header') return inHeader(value, change);
  if (name === 'cookie') return inCookies(value, change);
  if (name === 'data-urlencode' || name === 'form-string') return afterName(value, 'field', change);
  // What follows ";" are the field's settings, and "@" and "<" name a file.
  if (isForm(option))
    return value.replace(
      /^([^=]+=\s*"?)([^\s@<";][^";]*)/,
      (_, start, text) => start + change(text, start.replace(/\s*=.*/s, ''), 'field'),
    );
  if (isData(option)) return mapBodyValues(value, change, leave);
  if (name === 'url') return value.replace(/(?<=\?)[^#]*/, (query) => inFields(query, QUERY, change, leave));
  return value;
}

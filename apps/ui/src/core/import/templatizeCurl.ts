import {
  type CurlOption,
  formFields,
  isData,
  isForm,
  queryFields,
  splitAtFirst,
  writeCurlCommand,
} from '@pelmor/engine';
import { parseAddress, type RequestPreview, secretOf } from './parseCurlPreview';
import type { VariablePlan } from './planImportedVariables';

/** From a secret's value to its `{{name}}`. */
type References = Map<string, string>;

const JSON_STRING = /"((?:[^"\\]|\\.)*)"(\s*:)?/g;

/** A variable's value is encoded only in a table, so outside one only a value that needs no encoding is replaced. */
function inFields(text: string, references: References, asTable: typeof queryFields): string {
  const replaced = (decode: (written: string) => string) =>
    text
      .split('&')
      .map((field) => {
        const [key, written = ''] = splitAtFirst(field, '=');
        const reference = references.get(decode(written));
        return reference ? `${key}=${reference}` : field;
      })
      .join('&');
  const decoded = replaced((written) => new URLSearchParams(`v=${written}`).get('v') ?? '');
  return asTable(decoded) ? decoded : replaced(String);
}

function inBody(text: string, references: References): string {
  if (!/^\s*[{[]/.test(text)) return inFields(text, references, formFields);
  return text.replace(JSON_STRING, (whole, value: string, colon?: string) =>
    !colon && !value.includes('\\') && references.has(value) ? `"${references.get(value)}"` : whole,
  );
}

function afterName(text: string, separator: string, references: References): string {
  const [name, value = ''] = splitAtFirst(text, separator);
  const reference = references.get(separator === ':' ? value.trim() : value);
  return reference ? name + separator + reference : text;
}

/** Only whole values are replaced: the letters of a short key occur in addresses and names too. */
function withReferences(option: CurlOption, references: References): string {
  const { name, value } = option;
  const secret = secretOf(option)?.value;
  if (secret) {
    const at = value.lastIndexOf(secret);
    return value.slice(0, at) + references.get(secret) + value.slice(at + secret.length);
  }
  if (name === 'header') return afterName(value, ':', references);
  if (name === 'cookie') return value.replace(/[^;]+/g, (cookie) => afterName(cookie, '=', references));
  if (name === 'data-urlencode' || isForm(option)) return afterName(value, '=', references);
  if (isData(option)) return inBody(value, references);
  if (name === 'url')
    return value.replace(/(?<=\?)[^#]*/, (query) => inFields(query, references, queryFields));
  return value;
}

/** The previewed commands, with references in place of the origin and the secrets. */
export function templatizeCurl({ commands, origin }: RequestPreview, plan: VariablePlan): string {
  const references = new Map(plan.secretVars.map(({ value, name }) => [value, `{{${name}}}`]));
  const withBaseUrl = (address: string, isUpload: boolean): string => {
    // However it is written; an address with a login stays whole.
    const [, start = '', rest = ''] = /^((?:\w+:\/\/)?[^/?#]*)(.*)$/s.exec(address) ?? [];
    if (/[@{]/.test(start) || parseAddress(start)?.origin !== origin) return address;
    // An upload to a bare host gets the file's name, which a reference alone wouldn't show.
    return `{{${plan.baseUrlVar}}}${isUpload && !rest.startsWith('/') ? '/' : ''}${rest}`;
  };
  return commands
    .map(({ options, input }) => {
      const isUpload = options.some(({ name }) => name === 'upload-file');
      const changed = options.map((option) => {
        const value = withReferences(option, references);
        return { ...option, value: option.name === 'url' ? withBaseUrl(value, isUpload) : value };
      });
      return writeCurlCommand(
        changed,
        input && 'text' in input ? { text: inBody(input.text, references) } : input,
      );
    })
    .join('\n');
}

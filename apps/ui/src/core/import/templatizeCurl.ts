import { writeCurlCommand } from '@pelmor/engine';
import { type ChangeValue, mapBodyValues, mapCurlValues } from './mapCurlValues';
import { parseAddress, type RequestPreview, secretKey } from './parseCurlPreview';
import type { VariablePlan } from './planImportedVariables';

/** The previewed commands, with references in place of the origin and the secrets. */
export function templatizeCurl({ commands, origin }: RequestPreview, plan: Partial<VariablePlan>): string {
  const names = new Map(plan.secretVars?.map((secret) => [secretKey(secret), secret.name]));
  const withReference: ChangeValue = (value, label) => {
    const name = names.get(value) ?? names.get(secretKey({ kind: 'field', label, value }));
    return name ? `{{${name}}}` : value;
  };
  const withBaseUrl = (address: string, isUpload: boolean): string => {
    // However it is written; an address with a login stays whole.
    const [, start = '', rest = ''] = /^((?:\w+:\/\/)?[^/?#]*)(.*)$/s.exec(address) ?? [];
    if (!plan.baseUrlVar || /[@{]/.test(start) || parseAddress(start)?.origin !== origin) return address;
    // An upload to a bare host gets the file's name, which a reference alone wouldn't show.
    return `{{${plan.baseUrlVar}}}${isUpload && !rest.startsWith('/') ? '/' : ''}${rest}`;
  };
  return commands
    .map(({ options, input }) => {
      const isUpload = options.some(({ name }) => name === 'upload-file');
      const changed = options.map((option) => {
        const value = mapCurlValues(option, withReference);
        return { ...option, value: option.name === 'url' ? withBaseUrl(value, isUpload) : value };
      });
      return writeCurlCommand(
        changed,
        input && 'text' in input ? { text: mapBodyValues(input.text, withReference) } : input,
      );
    })
    .join('\n');
}

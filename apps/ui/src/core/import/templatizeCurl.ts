import { writeCurlCommand } from '@pelmor/engine';
import { parseAddress, type RequestPreview } from './parseCurlPreview';
import type { VariablePlan } from './planImportedVariables';
import { referToSecrets, secretKey } from './referToSecrets';

/** The previewed commands, with references in place of the origin and the secrets. */
export function templatizeCurl(
  { commands, origin }: RequestPreview,
  { baseUrlVar, secretVars }: VariablePlan,
): string {
  const names = new Map(secretVars.map((secret) => [secretKey(secret), secret.name]));
  const withBaseUrl = (address: string, isUpload: boolean): string => {
    // However it is written; an address with a login stays whole.
    const [, start = '', rest = ''] = /^((?:\w+:\/\/)?[^/?#]*)(.*)$/s.exec(address) ?? [];
    if (!baseUrlVar || /[@{]/.test(start) || parseAddress(start)?.origin !== origin) return address;
    // An upload to a bare host gets the file's name, which a reference alone wouldn't show.
    return `{{${baseUrlVar}}}${isUpload && !rest.startsWith('/') ? '/' : ''}${rest}`;
  };
  return commands
    .map((command) => {
      const { options, input } = referToSecrets(command, secretVars, (secret) => {
        const name = names.get(secretKey(secret));
        return name && `{{${name}}}`;
      });
      const isUpload = options.some(({ name }) => name === 'upload-file');
      const changed = options.map((option) =>
        option.name === 'url' ? { ...option, value: withBaseUrl(option.value, isUpload) } : option,
      );
      return writeCurlCommand(changed, input);
    })
    .join('\n');
}

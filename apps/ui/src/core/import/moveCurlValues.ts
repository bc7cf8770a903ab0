import type { Bridge } from '@pelmor/contract';
import type { RequestPreview } from './parseCurlPreview';
import { planImportedVariables } from './planImportedVariables';
import { templatizeCurl } from './templatizeCurl';
import { writeImportedVariables } from './writeImportedVariables';

/** Writes the secrets, and the origin unless it stays, as variables. Gives the command that refers to them. */
export async function moveCurlValues(
  preview: RequestPreview,
  keepsOrigin = false,
  core?: Bridge,
): Promise<string> {
  const target = await writeImportedVariables((found) => {
    const { baseUrlVar, secretVars } = planImportedVariables(preview, found, keepsOrigin);
    return {
      publicVars: baseUrlVar ? { [baseUrlVar]: preview.origin } : {},
      privateVars: Object.fromEntries(secretVars.map(({ name, value }) => [name, value])),
    };
  }, core);
  return templatizeCurl(preview, planImportedVariables(preview, target, keepsOrigin));
}

import { maskJsonTemplates, withoutJsonComments } from '@pelmor/engine';
import type { CodeProblem } from '@pelmor/sdk/ui';
import { printParseErrorCode, visit } from 'jsonc-parser';

/** The first mistake in JSON that may hold comments and `{{name}}`; later ones mostly follow from it. */
export function findJsonProblems(text: string): CodeProblem[] {
  const { masked, placeholders } = maskJsonTemplates(withoutJsonComments(text, ' '));
  // Digits of the same length keep the columns, and fit into a number as well as in a value's place.
  const lengths = new Map(placeholders.map(({ placeholder, template }) => [placeholder, template.length]));
  const checked = masked.replace(/("_+pelmor_template_\d+__")(\s*:)?/g, (found, name, colon) => {
    const length = lengths.get(name);
    if (!length) return found;
    return colon ? `"${'1'.repeat(length - 2)}"${colon}` : '1'.repeat(length);
  });
  const problems: CodeProblem[] = [];
  const onError = (code: number, _offset: number, _length: number, line: number, column: number) => {
    const words = printParseErrorCode(code).replace(/(?<=.)[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
    problems.push({ line: line + 1, column: column + 1, message: words });
  };
  visit(checked, { onError }, { allowEmptyContent: true });
  return problems.slice(0, 1);
}

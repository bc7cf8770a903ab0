import { Document, type RulesetDefinition, Spectral } from '@stoplight/spectral-core';
import { Yaml } from '@stoplight/spectral-parsers';
import { Resolver } from '@stoplight/spectral-ref-resolver';
import { oas } from '@stoplight/spectral-rulesets';

/** Places are counted from 0; an end of null is the end of the text. */
export interface TextProblem {
  message: string;
  start: { line: number; character: number };
  end: { line: number; character: number } | null;
}

/** What a description could say but need not. */
const LEFT_OUT = [
  'info-description',
  'info-contact',
  'operation-description',
  'operation-operationId',
  'operation-tags',
];

const ruleset = {
  extends: [oas] as RulesetDefinition[],
  rules: Object.fromEntries(LEFT_OUT.map((name) => [name, 'off' as const])),
};

const decoded = (target: string): string => {
  try {
    return decodeURIComponent(target.trim());
  } catch {
    return target.trim();
  }
};

/** Nothing outside the document is read, whatever it refers to; only the listed targets count as known. */
function createOpenApiRefResolver(knownTargets: string[]): Resolver {
  const known = new Set(knownTargets.map(decoded));
  const resolve = async (reference: { toString(): string }) => {
    const target = reference.toString();
    if (target.startsWith('#') || known.has(decoded(target))) return {};
    throw new Error(`Unresolved reference: ${target}`);
  };
  return new Resolver({
    resolvers: { file: { resolve }, http: { resolve }, https: { resolve }, '': { resolve } },
  });
}

/** What is wrong with an API description. Texts that are none have no problems beside those of their syntax. */
export async function lintOpenApiText(text: string, knownTargets: string[] = []): Promise<TextProblem[]> {
  if (!text) return [];
  try {
    const linter = new Spectral({ resolver: createOpenApiRefResolver(knownTargets) });
    linter.setRuleset(ruleset);
    // JSON is read as YAML, which objects to the tabs that JSON may be indented with.
    const read = /^\s*[{[]/.test(text) ? text.replaceAll('\t', ' ') : text;
    const results = await linter.run(new Document(read, Yaml), { ignoreUnknownFormat: true });
    // Of a text that doesn't parse, the rules see only pieces.
    const syntax = results.filter(
      ({ code, message }) => code === 'parser' && !/duplicate key/i.test(message),
    );
    return (syntax.length > 0 ? syntax : results).map(({ message, range: { start, end } }) => ({
      message,
      start,
      end,
    }));
  } catch (failure) {
    return [describeFailure(failure)];
  }
}

function describeFailure(failure: unknown): TextProblem {
  const { mark, message } = failure as { mark?: { line: number; column: number }; message?: string };
  if (!mark || !message) {
    return {
      message: 'An error occurred while parsing the document',
      start: { line: 0, character: 0 },
      end: null,
    };
  }
  const start = { line: mark.line, character: mark.column };
  return { message: `Syntax error: ${message}`, start, end: null };
}

import { CORE_SCHEMA, load, Type, YAMLException } from 'js-yaml';
import { visit } from 'jsonc-parser';

// Without dates, which would come back as other texts, and with `<<`.
const schema = CORE_SCHEMA.extend({
  implicit: [new Type('tag:yaml.org,2002:merge', { kind: 'scalar', resolve: (key) => key === '<<' })],
});

/** Aliases and references let a few lines stand for billions of values, or for themselves. */
export function isLargerThan(value: unknown, limit: number): boolean {
  const waiting = [value];
  for (let size = 0; size <= limit; ) {
    if (waiting.length === 0) return false;
    const next = waiting.pop();
    if (typeof next === 'string') size += next.length;
    if (typeof next !== 'object' || next === null) continue;
    for (const [key, inner] of Object.entries(next)) {
      size += key.length;
      waiting.push(inner);
    }
  }
  return true;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // The browser's own message often has no line, and quotes text that may be secret.
    let line: number | undefined;
    const onError = (_code: unknown, _offset: number, _length: number, index: number) => {
      line ??= index + 1;
    };
    visit(text, { onError }, { disallowComments: true });
    throw new Error(`The JSON is broken at line ${line ?? 1}.`);
  }
}

function parseYaml(text: string): unknown {
  try {
    const value = load(text, { schema });
    if (!text.includes('*') || !isLargerThan(value, 20 * text.length + 1_000_000)) return value;
  } catch (failure) {
    if (!(failure instanceof YAMLException)) throw failure;
    throw new Error(`The YAML is broken at line ${(failure.mark?.line ?? 0) + 1}: ${failure.reason}.`);
  }
  throw new Error('The aliases (*name) in it repeat each other without end.');
}

export function parseSource(source: string): unknown {
  const text = source.replace(/^\uFEFF/, '');
  return /^\s*(\{\s*"|\[)/.test(text) ? parseJson(text) : parseYaml(text);
}

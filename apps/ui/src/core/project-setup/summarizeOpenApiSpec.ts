import { isRecord } from '@pelmor/engine';
import { parse } from 'yaml';

export interface SpecSummary {
  path: string;
  title?: string;
  ops: { method: string; path: string }[];
  /** How many different first tags the operations have. */
  groups: number;
}

const METHODS = ['get', 'post', 'put', 'patch', 'delete', 'head', 'options'];

const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

/** The YAML reader takes JSON too, but a hundred times as long. */
function parseSpec(text: string): unknown {
  for (const read of [() => JSON.parse(text), () => parse(text, { uniqueKeys: false, logLevel: 'error' })]) {
    try {
      return read();
    } catch {
      // The spec is then listed without its endpoints, and its editor shows the mistake.
    }
  }
  return undefined;
}

export function summarizeOpenApiSpec(path: string, text: string): SpecSummary {
  const { info, paths } = recordOf(parseSpec(text));
  const { title } = recordOf(info);
  const groups = new Set<unknown>();
  const ops = Object.entries(recordOf(paths)).flatMap(([route, item]) =>
    METHODS.flatMap((method) => {
      const operation = recordOf(item)[method];
      if (!operation) return [];
      const { tags } = recordOf(operation);
      groups.add((Array.isArray(tags) ? tags[0] : undefined) ?? 'untagged');
      return { method: method.toUpperCase(), path: route };
    }),
  );
  return { path, title: typeof title === 'string' ? title : undefined, ops, groups: groups.size };
}

import { parseExactJson } from './exactJson';
import { parseCookies } from './parseCookies';

const indexedSegment = /^(.+?)((?:\[\d+\])+)$/;

/**
 * Walks a dotted path: into records (a name that matches only without regard to case counts last), into
 * lists by number or `name[2]`, into header lists by header name, and into JSON that a text holds.
 */
export function getValueAtPath(value: unknown, path: string): unknown {
  if (path === '') return undefined;
  let current = value;
  for (const segment of path.split('.')) {
    const indexed = indexedSegment.exec(segment);
    if (indexed) {
      current = step(readLeniently(current), indexed[1] ?? '');
      for (const [index] of (indexed[2] ?? '').matchAll(/\d+/g)) {
        const list = readLeniently(current);
        current = Array.isArray(list) ? list[Number(index)] : undefined;
      }
    } else current = step(readLeniently(current), segment);
    if (current === undefined || current === null) return undefined;
  }
  return current;
}

/** JSON that a text holds, trailing commas forgiven; any other value as it is. */
export function readLeniently(value: unknown): unknown {
  if (typeof value !== 'string' || !/^\s*[[{"\dtfn-]/.test(value)) return value;
  for (const text of [value, value.replace(/,(?=\s*[}\]])/g, '').replace(/,\s*$/, '')]) {
    try {
      return parseExactJson(text);
    } catch {
      // Not JSON in this form.
    }
  }
  return value;
}

function step(value: unknown, name: string): unknown {
  if (Array.isArray(value)) return stepIntoList(value, name);
  if (typeof value !== 'object' || value === null) return undefined;
  if (Object.hasOwn(value, name)) return (value as Record<string, unknown>)[name];
  const folded = name.toLowerCase();
  return Object.entries(value).find(([key]) => key.toLowerCase() === folded)?.[1];
}

function stepIntoList(list: unknown[], name: string): unknown {
  if (isHeaderLike(list[0])) {
    const folded = name.toLowerCase();
    if (folded === 'set-cookie') return parseCookies(list);
    const header = list.filter(isHeaderLike).find((item) => String(item.key).toLowerCase() === folded);
    if (header) return header.value;
  }
  if (name === 'length') return list.length;
  return /^\d+$/.test(name) ? list[Number(name)] : undefined;
}

function isHeaderLike(item: unknown): item is { key: unknown; value: unknown } {
  return typeof item === 'object' && item !== null && 'key' in item && 'value' in item;
}

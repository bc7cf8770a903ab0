import { parseExactJson } from './exactJson';
import { parseCookies } from './parseCookies';

const indexedSegment = /^(.+?)((?:\[\d+\])+)$/;

/**
 * Walks a dotted path: into records (a name that matches only without regard to case counts last), into
 * lists by number or `name[2]`, into header lists by header name, and into JSON that a text holds. Names may hold dots
 * themselves, as the cookie `connect.sid` does.
 */
export function getValueAtPath(value: unknown, path: string): unknown {
  let [current, holder, name] = [value, value, ''];
  for (const segment of path.split('.')) {
    if (name === '') holder = readLeniently(current);
    name += segment;
    const found = enter(holder, name);
    if (found === undefined || found === null) name += '.';
    else [current, name] = [found, ''];
  }
  return name === '' ? current : undefined;
}

function enter(holder: unknown, name: string): unknown {
  const [, start = name, indexes = ''] = indexedSegment.exec(name) ?? [];
  let current = step(holder, start);
  for (const [index] of indexes.matchAll(/\d+/g)) {
    const list = readLeniently(current);
    current = Array.isArray(list) ? list[Number(index)] : undefined;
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

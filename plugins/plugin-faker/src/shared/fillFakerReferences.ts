import { hasJsonBody, mapTexts, type RequestState, someText, valueToText } from '@pelmor/sdk';

const reference = /\{\{\s*\$faker\.([^}]+?)\s*\}\}/g;

/**
 * Fills every `{{$faker.person.firstName}}` of a request in place, each with a value of its own. The library is
 * large and loaded only when the request asks for it.
 */
export async function fillFakerReferences(request: RequestState): Promise<void> {
  if (!someText(request, (text) => text.includes('$faker.') && text.search(reference) !== -1)) return;

  const { faker } = await import('./faker.packed');
  const fill = (text: string, change = (value: string) => value) =>
    text.includes('$faker.')
      ? text.replace(reference, (_, path: string) => change(makeValue(faker, path)))
      : text;
  const { body, metadata, ...rest } = request;
  const insideJson = hasJsonBody(request) ? (value: string) => JSON.stringify(value).slice(1, -1) : undefined;
  Object.assign(
    request,
    mapTexts(rest, (text) => fill(text)),
    {
      body: mapTexts(body, (text) => fill(text, typeof body === 'string' ? insideJson : undefined)),
    },
  );
}

export function makeValue(faker: object, path: string): string {
  const [group = '', name = '', ...deeper] = path.split('.');
  const generators = Object.hasOwn(faker, group) ? (faker as Record<string, unknown>)[group] : undefined;
  const generate =
    name !== 'constructor' && deeper.length === 0
      ? (generators as Record<string, unknown> | undefined)?.[name]
      : undefined;
  try {
    // A generator that can't do without arguments throws, too.
    const value = (generate as () => unknown).call(generators);
    return value instanceof Date ? value.toISOString() : valueToText(value);
  } catch {
    throw new Error(
      `{{$faker.${path}}} names no value that can be made up. Names look like person.firstName or internet.email.`,
    );
  }
}

import { credentialMask } from '../credentialHeaders';

export type Place = [from: number, to: number];

/** In their order; those that overlap become one. */
export function joinPlaces(places: Place[]): Place[] {
  const joined: Place[] = [];
  for (const [from, to] of places.sort(([left], [right]) => left - right)) {
    const last = joined.at(-1);
    if (last && from < last[1]) last[1] = Math.max(last[1], to);
    else joined.push([from, to]);
  }
  return joined;
}

export function hidePlaces(text: string, places: Place[]): string {
  let shown = '';
  let read = 0;
  for (const [from, to] of joinPlaces(places)) {
    shown += text.slice(read, from) + credentialMask;
    read = to;
  }
  return shown + text.slice(read);
}

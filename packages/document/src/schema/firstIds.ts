/** An id that follows from a text. Merges tell it from a random one by its version, 8. */
function idOf(text: string): string {
  const lanes = [0x811c9dc5, 0x9e3779b9, 0x85ebca6b, 0xc2b2ae35];
  for (let at = 0; at < text.length; at += 1) {
    const code = text.charCodeAt(at);
    for (let lane = 0; lane < 4; lane += 1) {
      const mixed = Math.imul((lanes[lane] ?? 0) ^ code, 0x01000193 + 2 * lane);
      lanes[lane] = mixed ^ (mixed >>> 15);
    }
  }
  const digits = lanes.map((lane) => (lane >>> 0).toString(16).padStart(8, '0')).join('');
  return digits.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12})$/, '$1-$2-8$3-8$4-$5');
}

/**
 * Makes the ids that the blocks of a text get when it is first opened, each from the whole text and the count of its type: two
 * people who open the same text give its blocks the same ones, a merge knows them again in the ancestor, and no other text has
 * any of them. A block's own text won't do, since the requests of a team share their headers.
 */
export function firstIdsOf(text: string): (type: string) => string {
  let source: string | undefined;
  const counts = new Map<string, number>();
  return (type) => {
    // Git may write other line ends.
    source ??= idOf(text.replace(/^\uFEFF|\r/g, ''));
    const count = (counts.get(type) ?? 0) + 1;
    counts.set(type, count);
    return idOf(`${type} ${count} ${source}`);
  };
}

/** How a request's or a response's body begins in a file of ours. */
const BODY = Buffer.from('\n        "body": "');
const [LINE_FEED, COMMA] = [0x0a, 0x2c];
const [EMPTY_END, EMPTY_END_AND_COMMA] = [Buffer.from('"'), Buffer.from('",')];

/**
 * The text of a history file with its bodies emptied. They are nearly all of it, and are skipped undecoded: a JSON
 * string holds no line feed, so it ends with its line. A file that is laid out otherwise comes back whole.
 */
export function withoutBodies(file: Buffer): string {
  const pieces: Buffer[] = [];
  let from = 0;
  for (let at = file.indexOf(BODY); at >= 0; at = file.indexOf(BODY, from)) {
    const end = file.indexOf(LINE_FEED, at + 1);
    if (end < 0) break;
    pieces.push(
      file.subarray(from, at + BODY.length),
      file[end - 1] === COMMA ? EMPTY_END_AND_COMMA : EMPTY_END,
    );
    from = end;
  }
  return Buffer.concat([...pieces, file.subarray(from)]).toString();
}

const token = /"[^"\\\n]*(?:\\.[^"\\\n]*)*"?|\{\{[^{}]*\}\}|\/\/[^\r\n]*|\/\*[\s\S]*?(?:\*\/|$)|\s+|[\s\S]/g;

/**
 * JSON without its comments and the commas that they leave dangling. All else stays as typed, mistakes too. `filler`
 * stands for each character that is taken out, except line ends, so that places in the text stay true.
 */
export function withoutJsonComments(text: string, filler = ''): string {
  if (!/\/[/*]/.test(text)) return text;
  const pieces = text.match(token) ?? [];
  const kept: string[] = [];
  let last = -1;
  let followsComment = false;
  for (const piece of pieces) {
    if (/^\/[/*]/.test(piece)) {
      kept.push(filler && piece.replace(/[^\r\n]/g, filler));
      followsComment = true;
    } else if (piece.trim() === '') kept.push(piece);
    else if (followsComment && piece === ',' && /^[,[{]$/.test(kept[last] ?? '')) kept.push(filler);
    else {
      if (followsComment && kept[last] === ',' && (piece === '}' || piece === ']')) kept[last] = filler;
      last = kept.push(piece) - 1;
      followsComment = false;
    }
  }
  return kept.join('');
}

import { BrokenText, DEEPEST_INDENT, type Indenter } from './Indenter';

const code = (character: string) => character.charCodeAt(0);
const [QUOTE, BACKSLASH, COMMA, COLON, SPACE, LINE_FEED] = [0x22, 0x5c, 0x2c, 0x3a, 0x20, 0x0a];
const [OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = [0x5b, 0x5d, 0x7b, 0x7d];

// What may come next. The states from `IN_WORD` on lie inside a number, true, false or null.
const VALUE = 0;
const FIRST_ITEM = 1;
const KEY = 2;
const FIRST_KEY = 3;
const AFTER_KEY = 4;
const AFTER_VALUE = 5;
const IN_STRING = 6;
const AFTER_BACKSLASH = 7;
const IN_WORD = 8;

const DIGITS = '0123456789';
/** By state, the characters that go on with the word and the state that they lead to. */
const WORD_RULES: Record<string, Record<string, string>> = {
  start: { '-': 'sign', 0: 'zero', 123456789: 'whole', t: 't', f: 'f', n: 'n' },
  sign: { 0: 'zero', 123456789: 'whole' },
  zero: { '.': 'point', eE: 'e' },
  whole: { [DIGITS]: 'whole', '.': 'point', eE: 'e' },
  point: { [DIGITS]: 'fraction' },
  fraction: { [DIGITS]: 'fraction', eE: 'e' },
  e: { '+-': 'exponentSign', [DIGITS]: 'exponent' },
  exponentSign: { [DIGITS]: 'exponent' },
  exponent: { [DIGITS]: 'exponent' },
  t: { r: 'tr' },
  tr: { u: 'lastE' },
  f: { a: 'fa' },
  fa: { l: 'fal' },
  fal: { s: 'lastE' },
  lastE: { e: 'keyword' },
  n: { u: 'nu' },
  nu: { l: 'nul' },
  nul: { l: 'keyword' },
  keyword: {},
};
const stateOf = (name: string) => IN_WORD + Object.keys(WORD_RULES).indexOf(name);
const WHOLE_WORDS = new Set(['zero', 'whole', 'fraction', 'exponent', 'keyword'].map(stateOf));
/** At `state * 256 + byte`; 0 where the word doesn't go on. */
const NEXT_IN_WORD = new Uint8Array((stateOf('keyword') + 1) * 256);
for (const [name, rules] of Object.entries(WORD_RULES))
  for (const [characters, next] of Object.entries(rules))
    for (const character of characters) NEXT_IN_WORD[stateOf(name) * 256 + code(character)] = stateOf(next);

const ESCAPED = new Set([...'"\\/bfnrtu'].map(code));

/**
 * Works on bytes and never parses, so that numbers, doubled keys and escapes stay as they came. It checks the grammar
 * on the way: dropping the white space of anything else would turn `[1 2]` into `[12]`.
 */
export class JsonIndenter implements Indenter {
  private state = VALUE;
  private afterString = AFTER_VALUE;
  /** The brackets that have yet to come. */
  private readonly closers: number[] = [];
  private output = new Uint8Array(0);
  private readonly encoder = new TextEncoder();
  private readonly decoder = new TextDecoder('utf-8', { ignoreBOM: true });

  push(piece: string): string {
    const input = this.encoder.encode(piece);
    const { closers } = this;
    let { state } = this;
    // Without a line break, a byte becomes two at most.
    let output = this.reserve(2 * input.length);
    let end = 0;
    for (let at = 0; at < input.length; at++) {
      const byte = input[at] as number;
      if (state === IN_STRING) {
        if (byte === QUOTE) state = this.afterString;
        else if (byte === BACKSLASH) state = AFTER_BACKSLASH;
        else if (byte < SPACE) throw new BrokenText();
        output[end++] = byte;
        continue;
      }
      if (state >= AFTER_BACKSLASH) {
        const next =
          state === AFTER_BACKSLASH ? ESCAPED.has(byte) && IN_STRING : NEXT_IN_WORD[state * 256 + byte];
        if (next) {
          state = next;
          output[end++] = byte;
          continue;
        }
        if (!WHOLE_WORDS.has(state)) throw new BrokenText();
        state = AFTER_VALUE;
      }
      if (byte === SPACE || byte === LINE_FEED || byte === 0x0d || byte === 0x09) continue;

      const isFirst = state === FIRST_ITEM || state === FIRST_KEY;
      const closes = byte === CLOSE_LIST || byte === CLOSE_RECORD;
      if (closes && (closers.pop() !== byte || !(isFirst || state === AFTER_VALUE))) throw new BrokenText();
      if (byte === COMMA) {
        if (state !== AFTER_VALUE || closers.length === 0) throw new BrokenText();
        output[end++] = byte;
      }
      // An empty list or record stays on one line.
      if (byte === COMMA || closes !== isFirst) {
        const indent = 2 * Math.min(closers.length, DEEPEST_INDENT);
        output = this.reserve(end + 1 + indent + 2 * (input.length - at));
        output[end++] = LINE_FEED;
        for (let count = 0; count < indent; count++) output[end++] = SPACE;
      }
      if (byte === COMMA) {
        state = closers[closers.length - 1] === CLOSE_RECORD ? KEY : VALUE;
        continue;
      }
      output[end++] = byte;
      state = closes ? AFTER_VALUE : this.begin(state, byte);
      if (byte === COLON) output[end++] = SPACE;
    }
    this.state = state;
    return this.decoder.decode(output.subarray(0, end));
  }

  end(): string {
    if (this.closers.length > 0 || !(this.state === AFTER_VALUE || WHOLE_WORDS.has(this.state)))
      throw new BrokenText();
    return '';
  }

  /** The state behind the first byte of a key, a colon or a value. */
  private begin(state: number, byte: number): number {
    if (state === AFTER_KEY && byte === COLON) return VALUE;
    const isValue = state === VALUE || state === FIRST_ITEM;
    if (byte === QUOTE && (isValue || state === KEY || state === FIRST_KEY)) {
      this.afterString = isValue ? AFTER_VALUE : AFTER_KEY;
      return IN_STRING;
    }
    if (isValue && (byte === OPEN_LIST || byte === OPEN_RECORD)) {
      this.closers.push(byte === OPEN_LIST ? CLOSE_LIST : CLOSE_RECORD);
      return byte === OPEN_LIST ? FIRST_ITEM : FIRST_KEY;
    }
    const word = isValue && NEXT_IN_WORD[IN_WORD * 256 + byte];
    if (!word) throw new BrokenText();
    return word;
  }

  private reserve(size: number): Uint8Array {
    if (size > this.output.length) {
      const larger = new Uint8Array(2 * size);
      larger.set(this.output);
      this.output = larger;
    }
    return this.output;
  }
}

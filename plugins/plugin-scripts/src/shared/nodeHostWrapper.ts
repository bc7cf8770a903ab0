/**
 * The program that runs a JavaScript script in a Node process. It reads the payload from standard input, and prints the
 * result as JSON on its last line when the process ends: once nothing is at work, as any program in Node.
 */
export const nodeHostWrapper = `
const { readSync, writeSync } = require('node:fs');
const { Writable } = require('node:stream');
let text = '';
process.stdin.setEncoding('utf8');
process.stdin.on('data', (piece) => { text += piece; });
process.stdin.on('end', async () => {
  const payload = JSON.parse(text);
  const logs = [];
  const tests = [];
  const modifiedVariables = {};
  const result = { success: true, logs, tests, cancelled: false, modifiedVariables };
  let printed = 0;
  const print = (piece, _, done) => {
    const text = String(piece);
    printed += text.length;
    // Thrown, it would be lost in the console.
    if (printed > 10_000_000 || logs.length === 10_000) stop(new Error('The script prints more than anybody can read.'));
    logs.push(text.replace(/\\n$/, ''));
    done();
  };
  // Programs that the script starts may be given its output, which must be a file's.
  for (const name of ['stdout', 'stderr'])
    Object.defineProperty(process, name, { value: Object.assign(new Writable({ decodeStrings: false, write: print }), { fd: 2 }) });
  const toLine = (value) => JSON.stringify(value, (_, part) => typeof part === 'bigint' ? String(part) : part) + '\\n';
  const write = (file, line) => {
    for (let left = Buffer.from(line); left.length > 0; )
      try {
        left = left.subarray(writeSync(file, left));
      } catch (error) {
        // A program that the script started has the same output, and may have made it non-blocking.
        if (error.code !== 'EAGAIN') throw error;
      }
  };
  const has = (values, name) => Object.prototype.hasOwnProperty.call(values ?? {}, name);
  // The cause alone tells why a fetch failed.
  const reasonOf = (error) =>
    String(error?.message || error?.code || error) + (error?.cause instanceof Error ? ': ' + reasonOf(error.cause) : '');
  class Cancelled extends Error {}
  const pelmor = {
    request: payload.request,
    response: payload.response && {
      ...payload.response,
      json: () => typeof payload.response.body === 'string' ? JSON.parse(payload.response.body) : payload.response.body,
      header: (name) => payload.response.headers.find(({ key }) => key.toLowerCase() === String(name).toLowerCase())?.value,
    },
    env: {
      get: (name) => [modifiedVariables, payload.variables, payload.environment].find((values) => has(values, name))?.[name],
      set(name, value) {
        if (typeof name !== 'string' || name === '') throw new TypeError('Expected key to be a string');
        modifiedVariables[name] = value === undefined ? null : value;
      },
      resolve(...texts) {
        // Without a text, it gives the body, also that of a form.
        const text = texts.length > 0 ? texts[0] ?? '' : null;
        if (text !== null && typeof text !== 'string') throw new TypeError('Expected value to be a string');
        write(3, toLine({ text, variables: modifiedVariables }));
        const pieces = [];
        for (let size = 1; size > 0 && pieces.at(-1)?.at(-1) !== 10; ) {
          const piece = Buffer.alloc(65536);
          size = readSync(3, piece);
          pieces.push(piece.subarray(0, size));
        }
        const answer = JSON.parse(Buffer.concat(pieces));
        if (answer.error) throw new Error(answer.error);
        return answer.text;
      },
    },
    cancel(reason) {
      const error = new Cancelled(reason === undefined ? '' : String(reason));
      // The script may catch it.
      fail(error);
      throw error;
    },
    async test(name, check) {
      const entry = { name: String(name), passed: false, error: 'The check did not end.' };
      tests.push(entry);
      try {
        // A check that gives nothing is one that throws when it fails.
        const given = check();
        // Its outcome must be known at once, as the script may call process.exit.
        const outcome = given?.then ? await given : given;
        // Objects of assertion libraries throw when they are asked for a name that they don't know, such as "next".
        if (/(Generator|Iterator Helper)]$/.test(Object.prototype.toString.call(outcome)))
          throw new TypeError('The check gives an iterator, so none of it has run.');
        Object.assign(entry, { passed: outcome === undefined || Boolean(outcome), error: undefined });
      } catch (error) {
        entry.error = reasonOf(error);
      }
    },
  };
  // The error of a script that can't be read names no place.
  const lineOfMistake = () => {
    try {
      new (require('node:vm').Script)('async () => {' + payload.script + '\\n}', { filename: 'script' });
    } catch (error) {
      return /^script:(\\d+)/.exec(error.stack)?.[1];
    }
  };
  const fail = (error) => {
    const cancelled = error instanceof Cancelled;
    let message = cancelled ? error.message : reasonOf(error);
    // The function around the script takes two lines.
    let line = Number(/<anonymous>:(\\d+):\\d+/.exec(error?.stack)?.[1]) - 2;
    if (!line) {
      line = lineOfMistake();
      // An unclosed bracket is found only in the function's own end, which the user never wrote.
      if (line > payload.script.split('\\n').length)
        [message, line] = ['Unexpected end of input', payload.script.trimEnd().split('\\n').length];
    }
    Object.assign(result, { success: false, cancelled, error: cancelled || !line ? message : message + ' (line ' + line + ')' });
  };
  const stop = (error) => {
    fail(error);
    // What is thrown as the process ends comes too late for the result.
    process.exit(1);
  };
  process.on('uncaughtException', stop);
  process.on('unhandledRejection', stop);
  process.on('exit', () => {
    let line;
    try {
      line = toLine(result);
    } catch (error) {
      fail('A variable can only hold what JSON can: ' + error.message.split('\\n')[0]);
      line = toLine({ ...result, modifiedVariables: {} });
    }
    write(1, '\\n' + line);
  });
  // From here on, the script's time counts.
  write(3, ' ');
  const { ms, message } = payload.timeLimit;
  setTimeout(stop, ms, message).unref();
  const waitsInVain = () => fail('The script waits for something that never comes.');
  process.on('beforeExit', waitsInVain);
  const AsyncFunction = (async () => {}).constructor;
  await new AsyncFunction('pelmor', 'require', payload.script)(pelmor, require);
  process.off('beforeExit', waitsInVain);
  // An answer that nobody has read holds its connection until it is collected, which takes seconds.
  require('node:v8').setFlagsFromString('--expose-gc');
  setInterval(() => require('node:vm').runInNewContext('gc()'), 1000).unref();
});
`;

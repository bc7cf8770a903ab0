/**
 * The program that runs a JavaScript script in a Node process: it reads the payload from standard input and prints
 * the result as JSON on its last line.
 */
export const nodeHostWrapper = `
const { format } = require('node:util');
let text = '';
process.stdin.setEncoding('utf8');
process.stdin.on('data', (piece) => { text += piece; });
process.stdin.on('end', async () => {
  const payload = JSON.parse(text);
  const logs = [];
  const tests = [];
  const running = [];
  const modifiedVariables = {};
  let printed = 0;
  const count = (text) => {
    printed += text.length;
    if (printed > 10_000_000 || logs.length === 10_000) throw new Error('The script prints more than anybody can read.');
  };
  const log = (...values) => {
    const line = format(...values);
    count(line);
    logs.push(line);
  };
  const writeResult = process.stdout.write.bind(process.stdout);
  // What nobody has read yet waits in the memory of this process.
  for (const stream of [process.stdout, process.stderr]) {
    const write = stream.write.bind(stream);
    stream.write = (text, ...options) => { count(text); return write(text, ...options); };
  }
  const console = { ...globalThis.console, log, info: log, debug: log, warn: log, error: log };
  const has = (values, name) => Object.prototype.hasOwnProperty.call(values ?? {}, name);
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
    },
    cancel(reason) {
      const error = new Cancelled(reason === undefined ? '' : String(reason));
      // The script may catch it.
      fail(error);
      throw error;
    },
    test(name, check) {
      const entry = { name: String(name), passed: false };
      tests.push(entry);
      const run = async () => {
        try {
          // A check that gives nothing is one that throws when it fails.
          const outcome = await check();
          // Objects of assertion libraries throw when they are asked for a name that they don't know, such as "next".
          if (/(Generator|Iterator Helper)]$/.test(Object.prototype.toString.call(outcome)))
            throw new TypeError('The check gives an iterator, so none of it has run.');
          entry.passed = outcome === undefined || Boolean(outcome);
        } catch (error) {
          Object.assign(entry, { passed: false, error: String(error?.message ?? error) });
        }
      };
      const ended = run();
      running.push(ended);
      return ended;
    },
  };
  const result = { success: true, logs, tests, cancelled: false, modifiedVariables };
  // The error of a script that can't be read names no place.
  const lineOfMistake = () => {
    try {
      new (require('node:vm').Script)('async () => {' + payload.script + '\\n}', { filename: 'script' });
    } catch (error) {
      return /^script:(\\d+)/.exec(error.stack)?.[1];
    }
  };
  const fail = (error) => {
    let message = String(error?.message ?? error);
    // The function around the script takes two lines.
    let line = Number(/<anonymous>:(\\d+):\\d+/.exec(error?.stack)?.[1]) - 2;
    if (!line) {
      line = lineOfMistake();
      // An unclosed bracket is found only in the function's own end, which the user never wrote.
      if (line > payload.script.split('\\n').length)
        [message, line] = ['Unexpected end of input', payload.script.trimEnd().split('\\n').length];
    }
    const cancelled = error instanceof Cancelled;
    Object.assign(result, { success: false, cancelled, error: cancelled || !line ? message : message + ' (line ' + line + ')' });
  };
  const unanswered = new Set();
  const { subscribe } = require('node:diagnostics_channel');
  for (const name of ['undici:request:create', 'http.client.request.start'])
    // A WebSocket has no answer but its messages.
    subscribe(name, ({ request }) => request.upgrade || request.getHeader?.('upgrade') || unanswered.add(request));
  const answer = ({ request }) => unanswered.delete(request);
  for (const name of ['undici:request:trailers', 'undici:request:error', 'http.client.request.error']) subscribe(name, answer);
  // Of other bodies, nobody need read the rest, and a stream of events never ends.
  const isJson = (headers) => /application\\/json/i.test(headers);
  subscribe('undici:request:headers', (sent) => isJson(sent.response.headers) || answer(sent));
  const answers = [];
  subscribe('http.client.response.finish', (sent) => {
    answer(sent);
    if (isJson(sent.response.headers['content-type'])) answers.push(sent.response);
  });
  // Tests that wait for a slow server. Whatever else is left running, such as a connection, may have none to make.
  const hasTestsToCome = () => {
    const pieces = payload.script.split('pelmor.test(');
    const isAsking = unanswered.size > 0 || answers.some((body) => body.readableFlowing && !body.complete && !body.destroyed);
    if (!isAsking || tests.length >= pieces.length - 1) return false;
    try {
      // After the script's end, only its functions make further tests. "yield" can be read everywhere but in them.
      new (async function* () {}).constructor('"use strict";' + pieces.join('(yield, pelmor).test('));
      return false;
    } catch {
      return true;
    }
  };
  let ended = false;
  const end = () => {
    if (ended) return;
    ended = true;
    let json;
    try {
      json = JSON.stringify(result, (_, value) => typeof value === 'bigint' ? String(value) : value);
    } catch (error) {
      fail('A variable can only hold what JSON can: ' + error.message.split('\\n')[0]);
      json = JSON.stringify({ ...result, modifiedVariables: {} });
    }
    writeResult('\\n' + json + '\\n', () => process.exit());
  };
  // What a script leaves running may fail later, and process.exit ends it at any time.
  process.on('uncaughtException', (error) => { fail(error); end(); });
  process.on('exit', () => {
    if (!ended) fail('The script ended too early. It calls process.exit, or waits for something that never comes.');
    end();
  });
  try {
    const AsyncFunction = (async () => {}).constructor;
    await new AsyncFunction('pelmor', 'console', 'require', payload.script)(pelmor, console, require);
    await Promise.all(running);
  } catch (error) {
    fail(error);
    end();
  }
  // Work that nobody awaits may still set a variable or make a test. What never ends, such as a server, is cut off.
  process.on('beforeExit', end);
  setTimeout(() => { Object.assign(result, { isCutOff: true, hasLostTests: hasTestsToCome() }); end(); }, 2000).unref();
});
`;

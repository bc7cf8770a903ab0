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
  const log = (...values) => { logs.push(format(...values)); };
  const console = { log, info: log, debug: log, warn: log, error: log };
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
    cancel(reason) { throw new Cancelled(reason === undefined ? '' : String(reason)); },
    test(name, check) {
      const entry = { name: String(name), passed: true };
      tests.push(entry);
      const run = async () => {
        try {
          if (await check() === false) entry.passed = false;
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
  try {
    const AsyncFunction = (async () => {}).constructor;
    await new AsyncFunction('pelmor', 'console', 'require', payload.script)(pelmor, console, require);
    await Promise.all(running);
  } catch (error) {
    result.success = false;
    result.cancelled = error instanceof Cancelled;
    result.error = String(error?.message ?? error);
  }
  process.stdout.write('\\n' + JSON.stringify(result) + '\\n', () => process.exit());
});
`;

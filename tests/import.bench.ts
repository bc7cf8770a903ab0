/*
 * Generates an OpenAPI description with 1,000 operations and 200 schemas, and measures how long
 * its import takes and how long it blocks the page at worst. Each of three rounds starts a new
 * application with the same file, and the rows give the medians. The rounds are checked for
 * success before any number is reported.
 */
import { Application } from './harness';
import { median } from './median';

const OPERATIONS = 1000;
const SCHEMAS = 200;

/**
 * The remainder keeps every reference on an existing schema: the owner of Thing199 is Thing0.
 */
const schema = (index: number) => ({ $ref: `#/components/schemas/Thing${index % SCHEMAS}` });
const times = <Value>(count: number, make: (index: number) => Value) =>
  Array.from({ length: count }, (_, index) => make(index));

function description(): string {
  // Thing1 refers to Thing2, Thing10 and Thing18. The owners alone form a ring through all 200
  // schemas, so following the references without a stop would not end.
  const thing = (index: number) => ({
    type: 'object',
    properties: {
      id: { type: 'integer', readOnly: true },
      name: { type: 'string' },
      created: { type: 'string', format: 'date-time' },
      owner: schema(index + 1),
      origin: schema(index * 7 + 3),
      parts: { type: 'array', items: schema(index * 13 + 5) },
    },
  });
  // The operations fall into 25 groups of 40, and each schema is used by five operations, both for
  // the request and for the answer.
  const operation = (index: number) => ({
    tags: [`Group ${index % 25}`],
    summary: `Change thing ${index}`,
    description: 'Replaces the thing, and answers with its new state.',
    parameters: [
      { name: 'id', in: 'path', required: true, schema: { type: 'integer' }, description: 'Which thing' },
      { name: 'dry_run', in: 'query', schema: { type: 'boolean' }, description: 'Changes nothing.' },
    ],
    requestBody: { content: { 'application/json': { schema: schema(index) } } },
    responses: {
      200: { description: 'The thing', content: { 'application/json': { schema: schema(index) } } },
      404: { description: 'There is none' },
    },
  });
  const api = {
    openapi: '3.0.3',
    info: { title: 'Things' },
    servers: [{ url: 'http://localhost:8080' }],
    paths: Object.fromEntries(
      times(OPERATIONS, (index) => [`/things${index}/{id}`, { put: operation(index) }]),
    ),
    components: { schemas: Object.fromEntries(times(SCHEMAS, (index) => [`Thing${index}`, thing(index)])) },
  };
  // The indent spreads the description over many lines instead of a single long one.
  return JSON.stringify(api, null, 1);
}

/** In the page: from the click until the toast, and the longest task in between. */
const TIME_IMPORT = `(async () => {
  let longest = 0;
  const observer = new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
  });
  observer.observe({ type: 'longtask' });
  const start = performance.now();
  [...document.querySelectorAll('button')].find((button) => button.textContent === 'Import').click();
  let toast;
  while (!(toast = document.querySelector('[data-sonner-toast]'))) await new Promise((done) => setTimeout(done, 10));
  const total = performance.now() - start;
  await new Promise((done) => setTimeout(done));
  observer.disconnect();
  return { total, longest, toast: toast.textContent };
})()`;

export default async function measure() {
  const rounds: { total: number; longest: number; toast: string }[] = [];
  for (let round = 0; round < 3; round++) {
    // A new project each time, so that no round finds the folder of an earlier import.
    const application = await Application.start({ files: { 'things.json': description() } });
    try {
      const { page } = application;
      await application.open('things.json');
      await page.getByRole('button', { name: 'Import', exact: true }).waitFor();
      // The editor's own work on the file isn't the import's.
      await page.waitForTimeout(3000);
      // The click happens inside the page, so the way from the test to the browser isn't counted.
      // The toast is looked for every 10 ms, which limits how exact the total is. Browsers report
      // only tasks of at least 50 ms as long ones, so a longest task of 0 means that there was
      // none.
      rounds.push(await page.evaluate(TIME_IMPORT));
    } finally {
      await application.close();
    }
  }
  // A failed import can show a toast as well, and would otherwise pass for a fast one.
  const failed = rounds.find(({ toast }) => !toast.includes('Imported 1,000 requests'));
  if (failed) throw new Error(failed.toast);
  return [
    {
      what: 'importing 1,000 operations, from click to toast',
      measured: median(rounds.map(({ total }) => total)),
      limit: 3000,
      unit: 'ms',
    },
    {
      what: 'the longest task meanwhile',
      measured: median(rounds.map(({ longest }) => longest)),
      limit: 100,
      unit: 'ms',
    },
  ];
}

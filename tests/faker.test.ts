import { expect, onTestFinished, test } from 'vitest';
import { recordingServer } from '../packages/engine/src/node/testing/recordingServer';
import { DocumentDriver } from './DocumentDriver';
import { Application } from './harness';
import { request } from './requestDocuments';

test('made-up values are sent from the window, a misspelled name sends nothing, and the help lists the names', async () => {
  const { host, requests } = await recordingServer();
  const application = await Application.start({
    files: {
      'wrong.pelm': request('GET', `${host}/{{$faker.string.uid}}`),
      'right.pelm': request('GET', `${host}/{{$faker.string.uuid}}/{{id}}/{{id}}`),
      '.pelmor/env-public.yaml': 'dev: { variables: { id: "{{$faker.string.uuid}}" } }',
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  await page.evaluate("bridge.env.setActive('dev')");

  await (await DocumentDriver.open(application, 'wrong.pelm')).press('Control+Enter');
  await page.getByText('names no value that can be made up').waitFor();
  await (await DocumentDriver.open(application, 'right.pelm')).press('Control+Enter');
  await page.getByText('200 OK').waitFor();
  expect(requests.map(({ target }) => new Set(target.match(/[\da-f-]{36}/g)).size)).toEqual([3]);

  await page.keyboard.press('Control+Shift+p');
  await page.getByText('Help: Faker').click();
  await page.getByLabel('Search the names').fill('internet.ema');
  expect(await page.getByRole('definition').allTextContents()).toEqual([expect.stringContaining('@')]);
});

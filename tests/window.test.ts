import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from './harness';

let application: Application;
beforeAll(async () => {
  application = await Application.start({ files: { 'readme.md': '# Orders\n' } });
});
afterAll(() => application.close());

test('the layout comes back after a restart as it was left', async () => {
  const widthOfSidebar = async () =>
    (await application.page.locator('#left-sidebar').boundingBox())?.width ?? 0;
  const { page } = application;
  const handle = await page.getByRole('separator').first().boundingBox();
  await page.mouse.move(handle?.x ?? 0, 300);
  await page.mouse.down();
  await page.mouse.move(330, 300, { steps: 4 });
  await page.mouse.up();
  expect(await widthOfSidebar()).toBeCloseTo(330, -1);
  await application.restart();
  expect(await widthOfSidebar()).toBeCloseTo(330, -1);
});

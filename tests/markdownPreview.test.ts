/*
 * Checks the preview of markdown files: it follows the text beside it, runs no scripts, shows no
 * pictures from outside the project and stays usable when a picture can't be drawn in time. Each
 * test starts an application with a README.md that contains the cases, and then works with the
 * text and the preview side by side. The expected line numbers depend on the exact layout of the
 * sample text, so the two have to be changed together.
 */
import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Application } from './harness';

/**
 * Used inside the project and outside it, so a picture that isn't shown was refused for its place
 * and not for its content.
 */
const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20"><circle r="20"/></svg>';
const readme = `# Shop

<script>window.wasRun = true</script>

<img src="x" onerror="window.wasRun = true">

[run](javascript:window.wasRun=true) [guide][g] [out](../home/secret.svg) [down](#part-150)

![logo](logo.svg) ![above](../home/secret.svg) ![linked](linked.svg)

- [x] done
~~~
~~~
| a | b |
| - | - |
| 1 | 2 |

${Array.from({ length: 200 }, (_, index) => `## Part ${index}\n\nText ${index}\n`).join('\n')}
[g]: the%20guide.md
`;

test('a markdown file is previewed beside its text, and runs and shows nothing foreign', async () => {
  const application = await Application.start({
    files: { 'README.md': readme, 'the guide.md': '# The guide', 'logo.svg': picture },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  await writeFile(join(application.home, 'secret.svg'), picture);
  // The name of this link lies in the project, but its target doesn't, so looking at the path
  // alone isn't enough.
  await symlink(join(application.home, 'secret.svg'), join(application.project ?? '', 'linked.svg'));
  const text = await application.open('README.md');
  await page.getByRole('button', { name: 'Split', exact: true }).click();
  const preview = page.getByRole('article', { name: 'Preview' });
  await preview.getByRole('cell', { name: '2' }).waitFor();
  expect(await preview.getByRole('checkbox').isChecked()).toBe(true);
  // Once this picture is there, the count below shows that it is the only one.
  await preview.getByRole('img', { name: 'logo' }).waitFor();
  await preview.getByRole('button', { name: 'out' }).click();
  await page.getByText('is no file of this project').waitFor();
  expect(await preview.locator('img').count()).toBe(1);
  // Links that may be followed appear as buttons, without an address that the window could go to
  // by itself. The one with a script doesn't even become a button.
  expect(await preview.locator('script, a[href], button:text("run")').count()).toBe(0);
  expect(await page.evaluate('window.wasRun')).toBeUndefined();

  const heading = preview.getByRole('heading', { name: 'Part 150' });
  expect(await heading.getAttribute('data-line')).toBe('618');
  await text.focus();
  await page.keyboard.press('Control+Home');
  await page.keyboard.type('New\n\n');
  await preview.getByText('New').waitFor();
  // Two new lines at the top move the heading from 618 to 620, although its own text is the same.
  await expect.poll(() => heading.getAttribute('data-line')).toBe('620');

  // Anew, with the renderer loaded: a block of code is there from the start, and scrolls too.
  for (const name of ['Edit', 'Split']) await page.getByRole('button', { name, exact: true }).click();
  await heading.waitFor();
  await preview.getByRole('button', { name: 'down' }).click();
  // The click was in the preview, and the text beside it has to follow to the same part.
  await text.getByText('Text 151').waitFor();
  // The address is defined at the end of the text, and its %20 has to be decoded to find the
  // guide, whose name has a space.
  await preview.getByRole('button', { name: 'guide' }).click();
  await preview.getByRole('heading', { name: 'The guide' }).waitFor();
});

/** Each step shows the one before it ten times. */
const endless = `<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20"><g id="s0"><path d="M0 0h9"/></g>${Array.from(
  { length: 20 },
  (_, step) => `<g id="s${step + 1}">${`<use href="#s${step}"/>`.repeat(10)}</g>`,
).join('')}</svg>`;

// The first step of the picture draws one path and each further one ten times as much, so the last
// of the twenty stands for 10 to the power of 20 paths, from only a few kilobytes of text.
test('a picture that takes for ever to draw leaves the window usable', async () => {
  const application = await Application.start({
    files: {
      'README.md': '![endless](endless.svg) ![logo](logo.svg)',
      'endless.svg': endless,
      'logo.svg': picture,
    },
  });
  onTestFinished(() => application.close());
  const { page } = application;
  const text = await application.open('README.md');
  await page.getByRole('button', { name: 'Split', exact: true }).click();
  const refusal = page.getByText('This picture takes too long to draw.');
  await refusal.waitFor();
  const logo = page.getByRole('img', { name: 'logo' });
  // Marks the element itself. If the preview built the picture anew while typing goes on, the mark
  // would be lost.
  await logo.evaluate((image) => image.setAttribute('data-was', 'there'));
  await text.focus();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' typed');
  await page.getByRole('article', { name: 'Preview' }).getByText('typed').waitFor();
  // It would have to be loaded and tried again.
  expect(await logo.getAttribute('data-was')).toBe('there');
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await refusal.waitFor({ state: 'detached' });
  // Opened on its own, the same picture must not block the window either.
  await application.open('endless.svg');
});

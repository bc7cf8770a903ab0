import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import type { Application } from './harness';

/** An open document, as a test works in it. */
export class DocumentDriver {
  private constructor(
    private readonly application: Application,
    private readonly name: string,
    readonly text: Locator,
  ) {}

  static async open(application: Application, name: string): Promise<DocumentDriver> {
    const text = await application.open(name);
    await text.focus();
    return new DocumentDriver(application, name, text);
  }

  get path(): string {
    return join(this.application.project ?? '', this.name);
  }

  read(): Promise<string> {
    return readFile(this.path, 'utf8');
  }

  /** The value of an expression that knows `editor`, and its `doc` and `selection`. */
  evaluate<Value>(expression: string): Promise<Value> {
    const code = `editor.view.domObserver.flush(); const { doc, selection } = editor.state; return ${expression}`;
    return this.text.evaluate((dom, body) => new Function('editor', body)(Reflect.get(dom, 'editor')), code);
  }

  blockTypes(): Promise<string> {
    return this.evaluate('doc.children.map((node) => node.type.name).join(" ")');
  }

  /** The text of each block, also that of code. */
  texts(): Promise<string> {
    return this.evaluate('doc.children.map(({ attrs, textContent }) => attrs.body ?? textContent).join()');
  }

  /** What the document says, without its ids and the spacing of its lists. */
  content(): Promise<string> {
    return this.evaluate(
      'JSON.stringify(editor.getJSON(), (key, value) => (/^(uid|tight)$/.test(key) ? undefined : value), 1)',
    );
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.application.page.keyboard.press(key);
  }

  type(letters: string): Promise<void> {
    return this.application.page.keyboard.type(letters);
  }

  /** As if another program had put this on the clipboard. */
  async paste(text: string, html = ''): Promise<void> {
    await this.application.page.evaluate(`{
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/plain', ${JSON.stringify(text)});
      clipboardData.setData('text/html', ${JSON.stringify(html)});
      document.activeElement.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    }`);
  }

  /** Saves, waits until the file has changed, and gives its text. */
  async save(): Promise<string> {
    const before = await this.read();
    await this.press('Control+s');
    for (let tries = 0; tries < 1000; tries += 1) {
      const text = await this.read();
      if (text !== before) return text;
      await this.application.page.waitForTimeout(10);
    }
    throw new Error(`${this.name} was not saved`);
  }

  /** Fails for a document with unsaved changes, which asks first. */
  async close(): Promise<void> {
    await this.press('Control+w');
    await this.application.page
      .getByRole('tab', { name: this.name, exact: true })
      .waitFor({ state: 'detached' });
  }
}

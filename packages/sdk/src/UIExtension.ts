type Editor = { commands: { focus(): unknown } } | { _view: { focus(): void } };

/** What the class needs of the page's `PluginContext`, said without the page's types: core parts load it too. */
interface ForwardedContext {
  registerPelmorExtension(block: unknown): void;
  addPelmorSlashCommand(command: unknown): void;
  addPelmorSlashGroup(group: unknown): void;
  registerSidebarTab(sidebarId: string, tab: unknown): void;
  registerPanel(panelId: string, panel: unknown): void;
  exposeHelpers(helpers: object): void;
  ui: { showToast(message: string, kind?: string): void };
  project: { getActiveEditor(kind: string): Editor | null };
  pipeline: { registerHook(stage: string, handler: unknown, priority?: number): Promise<void> };
  helpers: { useActiveEnvironment: unknown; useEnvironments: unknown };
  settings: unknown;
}

/**
 * A plugin written as a class. A page part calls `_setContext` in its own `onload`; the core calls it by itself, before
 * `onLoad`, and there only `ctx` is of use.
 */
export class UIExtension<Context = ForwardedContext> {
  name?: string;
  version?: string;
  description?: string;
  author?: string;
  icon?: string;
  /** The context, once `_setContext` was called. */
  protected ctx!: Context;

  get #page(): ForwardedContext {
    if (!this.ctx) throw new Error('Call _setContext with the context first, in onload.');
    return this.ctx as unknown as ForwardedContext;
  }

  /** Keeps the context that all other members forward to. */
  _setContext(context: Context): void {
    this.ctx = context;
  }

  /** The fields that describe the plugin. */
  _getMetadata() {
    const { name, version, description, author, icon } = this;
    return { name, version, description, author, icon };
  }

  /** Adds a node type or another extension to the document editor. */
  registerBlock(block: unknown): void {
    this.#page.registerPelmorExtension(block);
  }

  /** Adds several, in order. */
  registerBlocks(blocks: unknown[]): void {
    for (const block of blocks) this.registerBlock(block);
  }

  /** Adds a command to the plugin's own group of the slash menu. */
  registerSlashCommand(command: unknown): void {
    this.#page.addPelmorSlashCommand(command);
  }

  /** Adds a group to the slash menu. */
  registerSlashGroup(group: unknown): void {
    this.#page.addPelmorSlashGroup(group);
  }

  /** Adds a tab to the "left" or "right" sidebar. */
  registerSidebar(sidebarId: string, tab: unknown): void {
    this.#page.registerSidebarTab(sidebarId, tab);
  }

  /** Says what the plugin's tab of that id shows in the main panel. */
  registerPanel(panel: unknown): void {
    this.#page.registerPanel('main', panel);
  }

  /** Throws: the window has no dialogs for plugins. */
  showModal(_modal: unknown): never {
    throw new Error('Pelmor has no dialogs for plugins. Draw the dialog in a component of the plugin.');
  }

  /** Throws, as `showModal` does. */
  closeModal(modal: unknown): never {
    return this.showModal(modal);
  }

  /** Shows a short message. */
  showToast(message: string, kind?: string): void {
    this.#page.ui.showToast(message, kind);
  }

  /** The plugin's own `settings`. */
  get storage() {
    return this.#page.settings;
  }

  /** The active document editor for "pelmor", else the active code editor. */
  getEditor(which = 'pelmor'): Editor | null {
    return this.#page.project.getActiveEditor(which);
  }

  /** The active editors of both kinds. */
  getAllEditors(): Editor[] {
    return ['pelmor', 'code'].flatMap((which) => this.getEditor(which) ?? []);
  }

  /** Gives the focus to the editor that `getEditor` finds. */
  focusEditor(which?: string): void {
    const editor = this.getEditor(which);
    if (editor) ('_view' in editor ? editor._view : editor.commands).focus();
  }

  /** The context's `pipeline`. */
  get pipeline() {
    return this.#page.pipeline;
  }

  /** Runs a handler at a stage of every request. */
  registerPipelineHook(stage: string, handler: unknown, priority?: number): Promise<void> {
    return this.pipeline.registerHook(stage, handler, priority);
  }

  /** The React hooks that read the environments. */
  get environment() {
    const { useActiveEnvironment, useEnvironments } = this.helpers;
    return { useActiveEnvironment, useEnvironments };
  }

  /** The context's `helpers`. */
  get helpers() {
    return this.#page.helpers;
  }

  /** Offers functions to other plugins. */
  registerHelpers(helpers: object): void {
    this.#page.exposeHelpers(helpers);
  }
}

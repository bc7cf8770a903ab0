import type { RequestVariables } from '@pelmor/contract';
import type { Editor } from '@tiptap/core';
import type { Node, Schema } from '@tiptap/pm/model';
import { bridge } from '../../bridge';
import { waitingForAutoSave } from '../../drafts/runAutoSave';
import { saveTabById } from '../../drafts/saveDocumentTab';
import {
  hasUnsavedEnvironments,
  saveEnvironments,
  unsavedReason,
} from '../../environment-editor/environmentDrafts';
import { cachedProject } from '../../project/useAppState';
import { variablesFileOf } from '../../tabs/variablesFile';
import { renumbered } from '../stores/responseStore';
import { RequestProblem } from './errors';

/** No section has such a number: "Send again" on the answer to a deleted request must not send its neighbour. */
const DELETED = 1_000_000;
const USER_ACTIONS = ['keydown', 'pointerdown'];
const PLUGIN_NAMED_AFTER_MS = 10_000;

/**
 * One press of Send or Run All. Tab, text, project and environment are fixed when it is made, so that whatever the user
 * does meanwhile, responses and captured values land where they were asked for.
 */
export class RequestRun {
  readonly tabId: string;
  readonly doc: Node;
  /** The editor loses its own when its document is unloaded. */
  readonly schema: Schema;
  readonly storage: Editor['storage'];
  readonly projectFolder = cachedProject();
  /** Its folders decide which variables apply. */
  readonly variablesFile: string | undefined;
  readonly signal: AbortSignal;
  /** While what was typed in other tabs is on its way to the files that the run reads. */
  readonly filesSaved: Promise<unknown> | undefined;
  /** Settles when the run is stopped. */
  readonly stopped: Promise<unknown>;
  /** One of several requests mustn't take the cursor along. */
  isSingle = true;
  /** Hears the id of a plugin that has kept the run waiting for long, and nothing once it is done. */
  onPluginWait: (extensionId?: string) => void = () => {};
  private focused = document.activeElement;
  private hasUserActed = false;
  private readonly controller = new AbortController();
  private readonly moves: ReadonlyMap<number, number>[] = [];
  private variables: Promise<RequestVariables>;
  private hasChangedVariables = false;

  constructor(
    readonly editor: Editor,
    readonly filePath = editor.storage.source ?? undefined,
    signal?: AbortSignal,
  ) {
    this.tabId = editor.storage.tabId ?? '';
    this.doc = editor.state.doc;
    this.schema = editor.schema;
    this.storage = editor.storage;
    // On the window, so that the key or click that began the run isn't heard.
    for (const event of USER_ACTIONS) window.addEventListener(event, this.noteUserAction, true);
    this.signal = signal ? AbortSignal.any([signal, this.controller.signal]) : this.controller.signal;
    this.stopped = new Promise((resolve) => this.signal.addEventListener('abort', resolve));
    this.variablesFile = filePath ?? variablesFileOf(this.tabId);
    const others = waitingForAutoSave().filter((id) => id !== this.tabId);
    if (others.length > 0 || hasUnsavedEnvironments())
      this.filesSaved = Promise.all([saveEnvironments(), ...others.map(saveTabById)]);
    this.variables = this.readVariables();
    // Whoever takes them reports the failure; a run without a request takes none.
    this.variables.catch(() => {});
  }

  /** Whether the cursor may go where something is missing: the user has neither typed nor clicked since. */
  mayMoveCursor(): boolean {
    return this.isSingle && !this.hasUserActed && document.activeElement === this.focused;
  }

  /** As the files hold them once all is saved. The environment is the one that was chosen at the key press. */
  private async readVariables(): Promise<RequestVariables> {
    const found = await bridge.request.readVariables(this.variablesFile);
    if (!this.filesSaved) return found;
    await this.filesSaved;
    const reason = unsavedReason(found.scope);
    if (reason)
      throw new RequestProblem(`The request wasn't sent, since its environment couldn't be saved. ${reason}`);
    return bridge.request.readVariables(this.variablesFile, found.scope);
  }

  private readonly noteUserAction = () => {
    this.hasUserActed = true;
  };

  /** A plugin may take its time, as somebody may be logging in, but not in silence. */
  async waitFor<Answer>(
    extensionId: () => string | undefined,
    work: Answer | Promise<Answer>,
  ): Promise<Answer> {
    let isNamed = false;
    const timer = setInterval(() => {
      isNamed = true;
      this.onPluginWait(extensionId());
    }, PLUGIN_NAMED_AFTER_MS);
    try {
      return await work;
    } finally {
      clearInterval(timer);
      if (isNamed) this.onPluginWait();
    }
  }

  stop(): void {
    this.controller.abort();
  }

  /** A stream keeps its run. That mustn't keep the button which began it, and with it the stream before. */
  end(): void {
    for (const event of USER_ACTIONS) window.removeEventListener(event, this.noteUserAction, true);
    this.focused = null;
  }

  /** The variables for the next request: those of the run's environment, with what earlier requests have captured. */
  nextVariables(): Promise<RequestVariables> {
    if (this.hasChangedVariables)
      this.variables = this.variables.then(({ scope }) =>
        bridge.request.readVariables(this.variablesFile, scope),
      );
    this.hasChangedVariables = false;
    return this.variables;
  }

  /** Once they are saved: an earlier reading would miss them. */
  noteChangedVariables(): void {
    this.hasChangedVariables = true;
  }

  followRenumbering(numbers: ReadonlyMap<number, number>): void {
    this.moves.push(numbers);
  }

  /** The index that a section of `doc` has by now. The answer to a section that was deleted is still shown. */
  currentIndex(index: number): number {
    return this.moves.reduce((moved, numbers) => renumbered(moved, numbers) ?? DELETED + index, index);
  }
}

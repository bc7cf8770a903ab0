import type { PageRequestHandler, PageResponse, PageResponseHandler, ResponseSection } from '@pelmor/sdk/ui';
import type { Editor } from '@tiptap/core';
import type { Unregister } from '../../plugins/Registry';
import { cursorPos } from '../editors/pelmor/sections/sections';
import { RequestRun } from './run/RequestRun';

export interface RequestExecutionOptions {
  sectionIndex?: number;
  /** A position in the section; counts only without `sectionIndex`. Without both, the cursor's. */
  sectionPos?: number;
  filePath?: string;
}

/** Those that a bundle registers past its context carry no id. */
export interface OfPlugin<Handler> {
  handler: Handler;
  extensionId?: string;
}

type Lists = Pick<RequestOrchestrator, 'requestHandlers' | 'responseHandlers' | 'responseSections'>;

/** The plugins' handlers, which build the requests of this page and show their responses. */
class RequestOrchestrator {
  // A change makes a new list, so that a run under way keeps the handlers that it began with.
  requestHandlers: readonly OfPlugin<PageRequestHandler>[] = [];
  responseHandlers: readonly OfPlugin<PageResponseHandler>[] = [];
  responseSections: readonly ResponseSection[] = [];
  /** Of the latest request, for plugins to read. */
  currentRequestOptions: RequestExecutionOptions = {};

  registerRequestHandler = (handler: PageRequestHandler, extensionId?: string): Unregister =>
    this.add('requestHandlers', { handler, extensionId });
  registerResponseHandler = (handler: PageResponseHandler, extensionId?: string): Unregister =>
    this.add('responseHandlers', { handler, extensionId });
  registerResponseSection = (section: ResponseSection): Unregister => this.add('responseSections', section);

  private add<Name extends keyof Lists>(name: Name, entry: Lists[Name][number]): Unregister {
    Object.assign(this, { [name]: [...this[name], entry] });
    return () => Object.assign(this, { [name]: this[name].filter((other) => other !== entry) });
  }

  getResponseSections(): ResponseSection[] {
    return [...this.responseSections].sort((one, other) => (one.order ?? 0) - (other.order ?? 0));
  }

  clear(): void {
    this.requestHandlers = [];
    this.responseHandlers = [];
    this.responseSections = [];
  }

  /** Sends one section for a plugin, and throws what goes wrong. The core knows the environment, so none is read here. */
  async executeRequest(
    editor: Editor,
    _environment?: unknown,
    signal?: AbortSignal,
    options: RequestExecutionOptions = {},
    beforeSend?: () => unknown,
  ): Promise<PageResponse> {
    const run = new RequestRun(editor, options.filePath, signal);
    const { sectionIndex, sectionPos = cursorPos(editor.state.selection) } = options;
    this.currentRequestOptions = options;
    const [{ executeSection }, { findSection }] = await Promise.all([
      import('./run/executeSection'),
      import('./run/readSections'),
    ]);
    const target = sectionIndex === undefined ? { pos: sectionPos } : { index: sectionIndex };
    try {
      return await executeSection(run, await findSection(run, target), this, beforeSend, options.sectionPos);
    } finally {
      run.end();
    }
  }
}

export const requestOrchestrator = new RequestOrchestrator();

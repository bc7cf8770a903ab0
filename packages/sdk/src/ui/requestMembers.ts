import type { BlockNode, Bridge, PelmBlock } from '@pelmor/contract';
import type * as engine from '@pelmor/engine';
import type { UseQueryResult } from '@tanstack/react-query';
import type { Editor } from '@tiptap/core';
import type { ComponentProps, ComponentType, ReactNode } from 'react';
import type { ResponsePanelSection } from './contributions';
import type { HistoryAdapter, HistoryBuilders, HistoryEntry, RecordedProtocol } from './history';
import type {
  PageRequestHandler,
  PageResponse,
  PageResponseHandler,
  ParentResponseDoc,
  ResponseBodyHeight,
  ResponseMembers,
  ResponseSection,
  SendRequest,
} from './requests';

/** The members of the context that build requests and show their responses. */
export interface RequestMembers {
  /** Adds a step that builds a request from a section's blocks; steps run in the order in which plugins load. */
  onBuildRequest(handler: PageRequestHandler): void;
  /** Hears every response of the page, also failures, which have the status 0. */
  onProcessResponse(handler: PageResponseHandler): void;
  /** Lists a section for other plugins. */
  registerResponseSection(section: ResponseSection): void;
  /** Shows a `doc` with a `response-doc` in the tab whose response is being handled; the title isn't used. */
  openPelmorTab(title: string, content: BlockNode): Promise<void>;
  /**
   * Sends the section at a position with the blocks that `change` gives, for what an editor needs of a server, such as a
   * schema. Its credentials and the hooks before sending count; nothing is captured, shown or recorded.
   */
  sendQuietly(
    editor: Editor,
    pos: number,
    change: (blocks: PelmBlock[]) => PelmBlock[],
  ): Promise<PageResponse>;
  response: ResponseMembers;
  /** The core's channels for WebSocket, gRPC and subscription sessions. */
  transport: Bridge['request'];
  pipeline: {
    /**
     * Hooks of one stage run by ascending priority; none, or 0, counts as 100. One that throws is passed over, and the
     * response shows it as a failed check.
     */
    registerHook<Stage extends engine.PipelineStage>(
      stage: Stage,
      handler: (context: engine.HookContext<Stage>) => unknown,
      priority?: number,
    ): Promise<void>;
    /** Removes all hooks of the plugin. */
    unregister(): Promise<void>;
  };
  ui: {
    hooks: {
      /** Sends from the editor's tab, and says whether that has a run under way. */
      useSendRestRequest(editor?: Editor | null): SendRequest;
      /** For the view of a child of `response-doc`: which children are open. */
      useParentResponseDoc(editor: Editor, getPos: () => number | undefined): ParentResponseDoc;
      /** The height that the user has given the response's body. */
      useResponseBodyHeight(): ResponseBodyHeight;
    };
    components: {
      /** Shows somebody else's HTML: no script runs, nothing is loaded, and links lead nowhere. */
      ForeignHtml: ComponentType<{ html: string; title: string; className?: string }>;
      /** An `img` for somebody else's picture, which shows once it can be drawn without freezing the window. */
      ForeignPicture: ComponentType<ComponentProps<'img'> & { src: string; fallback?: ReactNode }>;
    };
  };
  /** Adds a part to the response panel; one of the same id is replaced. */
  registerResponsePanelSection(section: ResponsePanelSection): void;
  /** Lets the plugin record the requests of its own protocol in the history. */
  registerHistoryAdapter(adapter: HistoryAdapter): void;
  helpers: {
    /** A React hook with the variables of the active environment. */
    useActiveEnvironment(): Record<string, unknown> | undefined;
    /** A React hook with the query of the project's environments. */
    useEnvironments(): UseQueryResult<unknown>;
    /** A React hook with the query of the active environment's runtime variables. */
    useRuntimeVariables(): UseQueryResult<Record<string, unknown>>;
    /** Functions that read a section's blocks; `@pelmor/sdk` exports most of them too. */
    requestUtils: Pick<
      typeof engine,
      | 'getTable'
      | 'parseAuthNode'
      | 'buildHeadersWithCookies'
      | 'findNode'
      | 'findNodes'
      | 'createNewRequestObject'
    >;
  };
  history: {
    /** Adds an entry to a document's history, unless history is switched off. Save references, never their values. */
    save(entry: Partial<HistoryEntry> & Record<string, unknown>, filePath: string): Promise<void>;
    /** The entries of the active project, newest first. */
    readAll(): Promise<HistoryEntry[]>;
    /** Registers an adapter and a document builder that record and give back the request's own blocks. */
    recordProtocol(protocol: RecordedProtocol): void;
    /** Says how the plugin's entries become curl commands. */
    registerCurlBuilder(builder: NonNullable<HistoryBuilders['buildCurl']>): void;
    /** Says how the plugin's entries are shown. */
    registerRenderer(renderer: NonNullable<HistoryBuilders['renderer']>): void;
    /** Says how the plugin's entries become documents. */
    registerPelmBuilder(builder: NonNullable<HistoryBuilders['buildPelmFile']>): void;
  };
}

import type { ResolveVariable } from '@pelmor/engine';

type Idle<Result = void> = (...values: unknown[]) => Result;

/** A request from a page. Hand it to `env` or `project` to mean the window that sent it. */
export type PageRequestEvent = object;

/** What the core part of a plugin receives. That part runs in Node with the user's rights; no permission limits it. */
export interface MainProcessExtensionContext {
  /** The plugin's own channels, which a page reaches as `ext:<plugin id>:<channel>` through `bridge.ipc`. */
  ipc: {
    /** Answers a channel; throws when it already has a handler. */
    handle(channel: string, handler: (event: PageRequestEvent, ...values: never[]) => unknown): void;
    /** Stops answering a channel; unloading does that for all. */
    removeHandler(channel: string): void;
    /** Sends to every open window. */
    send(channel: string, ...values: unknown[]): void;
  };
  shell: {
    /** Opens an http, https or mailto address with the system's handler, and refuses any other. */
    openExternal(address: string): Promise<void>;
  };
  env: {
    /** Fills `{{name}}` for a project folder, for the project of a request's window, or for the active one. */
    replaceVariables(text: string, project?: string | PageRequestEvent): Promise<string>;
    /** Supplies `{{<namespace>.key}}` to every request, until the returned function is called. */
    registerVariableProvider(namespace: string, resolve: ResolveVariable): () => void;
  };
  project: {
    /** The project folder of a request's window, else of the active window. */
    getActive(sender?: PageRequestEvent): Promise<string | null>;
  };
  /** These do nothing. */
  menu: { registerMenuItem: Idle; updateMenuItem: Idle; removeMenuItem: Idle };
  /** These do nothing. */
  protocol: { registerProtocol: Idle; unregisterProtocol: Idle };
  /** These do nothing and find nothing: use `node:fs`. */
  fs: {
    watch: Idle<() => void>;
    readFile: Idle<Promise<string>>;
    writeFile: Idle<Promise<void>>;
    exists: Idle<Promise<boolean>>;
  };
  /** These run nothing: use `node:child_process`. */
  process: {
    spawn: Idle<Promise<{ stdout: string; stderr: string; exitCode: number }>>;
    exec: Idle<Promise<string>>;
  };
  /** These keep nothing: the page part has `settings`. */
  storage: Record<'get' | 'set' | 'delete' | 'clear', Idle<Promise<undefined>>> & {
    keys: Idle<Promise<string[]>>;
  };
  /** `name` is the plugin's id; `version` is always "0.0.0". */
  metadata: { name: string; version: string };
}

/** Each of the two has ten seconds. What was registered through the context is removed after a failure or an unload. */
export interface MainProcessPlugin {
  onload(): unknown;
  onunload?(): unknown;
}

/** The default export of a plugin's core part; it may also return an instance of a class such as `UIExtension`. */
export type MainProcessPluginFactory = (
  context: MainProcessExtensionContext,
) =>
  | MainProcessPlugin
  | { _setContext(context: MainProcessExtensionContext): void; onLoad(): unknown; onUnload?(): unknown };

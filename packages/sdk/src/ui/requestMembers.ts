import type * as engine from '@pelmor/engine';
import type { UseQueryResult } from '@tanstack/react-query';
import type { ResponsePanelSection } from './contributions';
import type { HistoryAdapter, HistoryBuilders } from './history';

/** The members of the context that build requests and show their responses. */
export interface RequestMembers {
  /** Adds a part to the response panel; one of the same id is replaced. */
  registerResponsePanelSection(section: ResponsePanelSection): void;
  /** Lets the plugin record the requests of its own protocol in the history. */
  registerHistoryAdapter(adapter: HistoryAdapter): void;
  helpers: {
    /** A React hook with the variables of the active environment. */
    useActiveEnvironment(): Record<string, unknown> | undefined;
    /** A React hook with the query of the project's environments. */
    useEnvironments(): UseQueryResult<unknown>;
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
    /** Says how the plugin's entries become curl commands. */
    registerCurlBuilder(builder: NonNullable<HistoryBuilders['buildCurl']>): void;
    /** Says how the plugin's entries are shown. */
    registerRenderer(renderer: NonNullable<HistoryBuilders['renderer']>): void;
    /** Says how the plugin's entries become documents. */
    registerPelmBuilder(builder: NonNullable<HistoryBuilders['buildPelmFile']>): void;
  };
}

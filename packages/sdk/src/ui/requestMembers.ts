import type { ResponsePanelSection } from './contributions';
import type { HistoryAdapter, HistoryBuilders } from './history';

/** The members of the context that build requests and show their responses. */
export interface RequestMembers {
  /** Adds a part to the response panel; one of the same id is replaced. */
  registerResponsePanelSection(section: ResponsePanelSection): void;
  /** Lets the plugin record the requests of its own protocol in the history. */
  registerHistoryAdapter(adapter: HistoryAdapter): void;
  history: {
    /** Says how the plugin's entries become curl commands. */
    registerCurlBuilder(builder: NonNullable<HistoryBuilders['buildCurl']>): void;
    /** Says how the plugin's entries are shown. */
    registerRenderer(renderer: NonNullable<HistoryBuilders['renderer']>): void;
    /** Says how the plugin's entries become documents. */
    registerPelmBuilder(builder: NonNullable<HistoryBuilders['buildPelmFile']>): void;
  };
}

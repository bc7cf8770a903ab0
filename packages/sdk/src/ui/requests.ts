// What a page plugin needs to build requests and to show responses.
import type {
  BlockNode,
  RequestObject,
  RequestScope,
  ResponseObject,
  SecureRequestReply,
} from '@pelmor/contract';
import type { SectionDocument } from '@pelmor/engine';
import type { Editor } from '@tiptap/core';

/** The document's editor, whose `getJSON` gives only the section that is sent, with linked and inherited blocks. */
export type SectionView = Omit<Editor, 'getJSON'> &
  SectionDocument & {
    /** The project and environment of the send, whatever the window shows by now. */
    __scope: RequestScope;
    /** The document's file, whose folder decides which variables apply. */
    __filePath?: string;
  };

/** The request that handlers add to in turn. Its `{{name}}` references stay as written: only the sender fills them. */
export type PageRequest = Partial<RequestObject> & {
  /** A position in the section, when the request was sent from one. */
  __sectionPos?: number;
};

/** A request without `url` isn't sent: its `errorMessage` is shown, or that there is nothing to run. */
export type PageRequestHandler = (
  request: PageRequest,
  section: SectionView,
) => PageRequest | Promise<PageRequest>;

export type PageResponse = ResponseObject &
  Pick<SecureRequestReply, 'wsId' | 'grpcId' | 'subscriptionId'> & {
    /** Of a stream: has the assertions and scripts run that wait for its connection. */
    checkConnected?(status: number, statusText: string): Promise<ResponseObject>;
    /** Names the body for `response.getBody`, as long as the tab shows this response. */
    bodyId?: string;
    /** Goes into the response document as `sectionIndex`; it has a fraction for a section of a linked file. */
    __sectionIndex?: number;
    __sectionColorIndex?: number;
    __sectionLabel?: string;
  };

/** Shows a response with `openPelmorTab`, or a failure with `response.setError`. Once its run is stopped, these do nothing. */
export type PageResponseHandler = (response: PageResponse, section: SectionView) => unknown;

/** Kept for other plugins, by ascending `order`; the application doesn't read them. */
export interface ResponseSection {
  name: string;
  order?: number;
}

/** Takes the place of the status on a response's card. */
export interface LiveStatus {
  text: string;
  tone: 'success' | 'warning' | 'error' | 'neutral';
  /** Shown while the card is folded. */
  problem?: string;
}

/** The section of a response that goes on after it was shown, such as a stream. */
export interface FollowedSection {
  tabId: string;
  /** As `__sectionIndex`, following the user's edits; nothing once the section is deleted. */
  index: number | undefined;
  /** "displaced" when a later response has taken its card away; "closed" with its tab. */
  place(): 'shown' | 'displaced' | 'closed';
  setStatus(status: LiveStatus): void;
  resend(): Promise<void>;
  /**
   * Fills a text's variables for the section's document, then has `fillOwn` fill the rest. Rejects while one has no value, or
   * the chosen environment is missing.
   */
  fill(text: string, fillOwn?: (text: string) => string | Promise<string>): Promise<string>;
  stop(): void;
}

export interface ResponseMembers {
  /** For a response handler, with the document that it will show. `onChange` is called when `place` may have changed. */
  followSection(responseDoc: BlockNode, onChange: () => void): FollowedSection;
  /** The tab whose response the handlers are given, or else one that waits for a response. */
  getCurrentTabId(): Promise<string | null>;
  /** Shows a failure in place of the tab's response. */
  setError(tabId: string | null, error: string): Promise<void>;
  /** The bytes of a response by its `bodyId`; nothing once the response was replaced or its tab closed. */
  getBody(bodyId: string): Uint8Array | undefined;
  /** Asks where to save bytes, proposing the name. Gives the path, or null when the user chose none. */
  saveBody(name: string, bytes: Uint8Array): Promise<string | null>;
}

/** Sending from a document. A tab has one run at a time: a new one stops the one before. */
export interface SendRequest {
  /** The tab has a run under way, whoever began it. */
  isFetching: boolean;
  /** The number of the section that the run is at. */
  runningSection: number | null;
  /** The response that the tab's last run got, or the error that it ended with. */
  data: PageResponse | undefined;
  error: Error | null;
  /** Sends the section at the cursor. */
  refetch(): Promise<void>;
  /** Sends the section that holds an element. */
  refetchFromElement(element: Element): Promise<void>;
  /** Sends a section by its number, with the further ones that its linked files bring. */
  runSection(index: number): Promise<void>;
  runAll(): Promise<void>;
  /** Ends the tab's run and closes its connection. */
  cancelRequest(): void;
}

export interface ParentResponseDoc {
  /** The types of the children that are unfolded. */
  openNodes: string[];
  parentPos: number | null;
}

export interface ResponseBodyHeight {
  /** As the user dragged it in the active tab. */
  height: number | null;
  setHeight(height: number): void;
}

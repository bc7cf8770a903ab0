export class NotARequestError extends Error {
  override readonly name = 'NotARequestError';

  constructor() {
    super('No request blocks found in this section');
  }
}

/** What is wrong with the document itself: shown as it is, without advice about the network. */
export class RequestProblem extends Error {}

export const CANCELLED = 'Request was cancelled.';

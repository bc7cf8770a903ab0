/**
 * The message for a section that holds more than one request.
 */
export const severalRequests = 'A section takes one request. Put /new-request between these to send them.';

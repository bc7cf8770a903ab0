import { CANCELLED } from './errors';

const NETWORK_ERROR_MESSAGES: Record<string, string> = {
  ECONNREFUSED: 'Connection refused by the server.',
  ECONNRESET: 'Connection reset by the server.',
  ETIMEDOUT: 'Connection timed out.',
  ENOTFOUND: 'Could not resolve the domain name. Check your URL.',
  ENETUNREACH: 'Network is unreachable. Check your internet connection.',
  ECONNABORTED: 'Connection was aborted.',
  EHOSTUNREACH: 'Host is unreachable.',
  EPIPE: 'Connection was broken (broken pipe).',
  EAI_AGAIN: 'DNS lookup timed out. Try again.',
  UNABLE_TO_VERIFY_LEAF_SIGNATURE: 'SSL certificate verification failed.',
  SELF_SIGNED_CERT_IN_CHAIN: 'SSL certificate is self-signed.',
  CERT_HAS_EXPIRED: 'SSL certificate has expired.',
  CERT_NOT_YET_VALID: 'SSL certificate is not yet valid.',
  DEPTH_ZERO_SELF_SIGNED_CERT: 'Self-signed certificate detected.',
  ERR_TLS_CERT_ALTNAME_INVALID: 'SSL certificate hostname mismatch.',
  ERR_SSL_WRONG_VERSION_NUMBER: 'SSL/TLS version mismatch.',
  ERR_BAD_REQUEST: 'The request was malformed or invalid.',
  ERR_INVALID_URL: 'The URL is invalid or malformed.',
  ERR_INVALID_PROTOCOL: 'Invalid protocol specified in URL.',
  ERR_STREAM_PREMATURE_CLOSE: 'Stream closed unexpectedly.',
  ERR_CONTENT_DECODING_FAILED: 'Failed to decode response content (check encoding).',
  ERR_INVALID_CONTENT_LENGTH: 'Invalid Content-Length header.',
  ERR_CONTENT_LENGTH_MISMATCH: 'The content length did not match the expected amount.',
};

const NETWORK_HINTS = [
  "Hmm... we couldn't reach the API. Double-check the URL, method, or your network connection. (Did you unplug the internet again?)",
  'Unable to reach the API endpoint. Check your URL, method, or network connection — or maybe the server just needed a nap.',
  "Oops! We couldn't connect. Verify your URL and network settings — unless you're testing in airplane mode?",
  "The request didn't go through. Please check your endpoint URL, HTTP method, and network connection.",
  'We hit a snag trying to reach the server. Double-check your URL, method, and connection — the internet can be finicky sometimes.',
  "Looks like we can't reach that server. Is the URL correct? Is your network working? Is the server even awake?",
  "Connection failed! Make sure the URL is right, your method is correct, and your Wi-Fi isn't just pretending to work.",
  'No response from the server. Check the URL, your internet connection, and whether the server is having a bad day.',
  'Request failed to complete. Verify your endpoint, method, and network — technology can be unpredictable!',
  'Something went wrong reaching the API. Double-check everything: URL, method, network... maybe even your coffee levels.',
];

const randomNetworkHint = () => NETWORK_HINTS[Math.floor(Math.random() * NETWORK_HINTS.length)];

type RequestError = Error & {
  code?: unknown;
  errno?: unknown;
  response?: { status?: number; statusText?: string };
};

/** The text that is shown for a run that threw: what happened, and below it what to try. */
export function formatRequestError(error: RequestError | string): string {
  if (typeof error === 'string') return error;
  const [sentence, advice = randomNetworkHint()] = describe(error);
  return advice ? `${sentence}\n\n${advice}` : sentence;
}

function describe(error: RequestError): [sentence: string, advice?: string] {
  const message = error.message || String(error);
  const codes = Object.keys(NETWORK_ERROR_MESSAGES);
  const code =
    codes.find((known) => known === (error.code ?? error.errno)) ??
    codes.find((known) => message.includes(known));
  if (code) return [NETWORK_ERROR_MESSAGES[code] ?? code];

  const { status = 0, statusText } = error.response ?? {};
  if (status >= 500)
    return [
      `Server error (${status}): ${statusText || 'Internal Server Error'}`,
      'The server encountered an error. Try again later.',
    ];
  if (status >= 400)
    return [
      `Client error (${status}): ${statusText || 'Bad Request'}`,
      'Check your request parameters, headers, and authentication.',
    ];

  if (error.name === 'AbortError' || message.includes('abort')) return [CANCELLED, ''];
  if (/network|fetch|connection/i.test(message)) return [`Network error: ${message}`];
  if (/timeout/i.test(message))
    return ['Request timed out.', 'The server took too long to respond. Check your connection or try again.'];
  if (/ssl|tls|certificate/i.test(message))
    return [`SSL/TLS error: ${message}`, "There's an issue with the server's security certificate."];
  return [message, ''];
}

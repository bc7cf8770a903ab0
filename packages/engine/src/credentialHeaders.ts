const credentialName =
  /authorization|cookie|token|secret|passw|credential|session|jwt|auth(entication)?$|key$/i;
const harmlessNames = /^(idempotency-key|sec-websocket-key|access-control-allow-credentials)$/i;

/**
 * Whether a header's value lets its holder act for the user. Such values are masked wherever a request or
 * response is reported or written to a file, and don't follow a redirect to another origin.
 */
export const isCredentialHeader = (name: string): boolean =>
  credentialName.test(name) && !harmlessNames.test(name);

/** The same for the name of a variable or field, where `DB_PASS`, `pwd` and `apiKeyProd` are secret too. */
export const isSecretName = (name: string): boolean =>
  isCredentialHeader(name) || name.split(wordBorder).some((word) => /^(pass|pwd|key)$/i.test(word));

const wordBorder = /[^A-Za-z]+|(?<=[a-z])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/;

/** What is shown in a credential's place. */
export const credentialMask = '••••••';

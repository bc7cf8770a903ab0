export { isCredentialHeader } from './credentialHeaders';
export { keepLiteral, readLiteral } from './variables/literalText';

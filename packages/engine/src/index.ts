export { keepLiteral, readLiteral } from './variables/literalText';

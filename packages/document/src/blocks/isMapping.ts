export { isRecord as isMapping } from '@pelmor/contract';

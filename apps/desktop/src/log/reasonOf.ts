export { reasonOf } from '@pelmor/engine/node';

// For core and runner parts only: a page has no Node.
export {
  /** Runs a user's JavaScript or Python in a process of its own, with a time limit. */
  executeScript,
} from '@pelmor/engine/node/scripts';

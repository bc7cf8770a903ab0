export { createProjectFileReader } from './createProjectFileReader';

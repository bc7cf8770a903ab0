export { connectToCore } from './connectToCore';

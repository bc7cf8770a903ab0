export { connectToCore } from './connectToCore';
export { openApplicationMenu } from './menus/applicationMenu';

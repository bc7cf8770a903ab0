// The whole page of a window that holds nothing but a question of the shell.
import { connectToCore } from './connectToCore';
import { fillWindow } from './surface/surfaces';

fillWindow();
await connectToCore();

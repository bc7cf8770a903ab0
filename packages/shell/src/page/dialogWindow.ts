// The whole page of a window that holds nothing but a question of the shell.
import { connectToCore } from './connectToCore';
import { fillWindow } from './surface/surfaces';

const connection = await connectToCore();
fillWindow((height) => connection.send('shell:fit', [height]));
connection.on('shell:theme', (theme: string) => {
  document.documentElement.style.cssText = theme;
});

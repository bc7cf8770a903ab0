import { answerQuestions } from './answerQuestions';
import { CoreConnection } from './CoreConnection';
import { watchDroppedFiles } from './droppedFiles';
import { followZoom } from './followZoom';
import { freeMemoryWhenIdle } from './freeMemory';
import { guardPage } from './guardPage';
import { followApplicationMenu } from './menus/applicationMenu';
import { reportPlacement } from './reportPlacement';
import { shareTheme } from './shareTheme';
import { watchKeys } from './watchKeys';

/** The first thing a page asks for. */
export async function connectToCore(): Promise<CoreConnection> {
  const connection = new CoreConnection();
  await connection.open();
  document.documentElement.spellcheck = false;
  for (const part of [
    watchKeys,
    followApplicationMenu,
    answerQuestions,
    guardPage,
    reportPlacement,
    freeMemoryWhenIdle,
    shareTheme,
    followZoom,
    // Before all other listeners for drops.
    watchDroppedFiles,
  ]) {
    part(connection);
  }
  connection.on('shell:ping', () => connection.send('shell:pong', []));
  connection.send('shell:hello', []);
  return connection;
}

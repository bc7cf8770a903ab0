import { CoreConnection } from './CoreConnection';

/** The first thing a page asks for. */
export async function connectToCore(): Promise<CoreConnection> {
  const connection = new CoreConnection();
  await connection.open();
  document.documentElement.spellcheck = false;
  return connection;
}

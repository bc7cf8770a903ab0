import { readCurl } from '@pelmor/sdk';
import { curlBlocks, type Table } from './curlBlocks';

/** The blocks of each command. Nothing for a text that is no curl command. */
export const convertCurl = (text: string, table: Table) =>
  readCurl(text, (request, leaveOut) => curlBlocks(request, table, leaveOut));

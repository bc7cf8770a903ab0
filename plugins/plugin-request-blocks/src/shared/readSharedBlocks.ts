import { getTable, type PelmBlock, parseAuthNode, rowsToRecord } from '@pelmor/sdk';

/** What the tables and the authentication of a section give to a request of any protocol. */
export function readSharedBlocks(section: PelmBlock) {
  return {
    headers: getTable('headers-table', section),
    params: getTable('query-table', section),
    path_params: getTable('path-table', section),
    cookies: getTable('cookies-table', section),
    options: rowsToRecord(getTable('options-table', section)),
    auth: parseAuthNode(section),
  };
}

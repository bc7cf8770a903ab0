/** Where the application keeps what it knows of its user; `PELMOR_USER_DATA` names another place. */
/** Where the instance that uses this folder of user data can be reached. */
export function socketFor(userData: string): string;
/** Whether an instance runs there. */
export function isAnswered(socketPath: string): Promise<boolean>;

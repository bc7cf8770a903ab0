import { createContext } from 'react';

/** True inside the response panel, which finds in its code editors by itself. */
export const InResponsePanelContext = createContext(false);

/** Begins the text of a request that got no usable answer, by which the window knows where its advice on networks helps. */
export const networkFailurePrefix = 'The request to ';

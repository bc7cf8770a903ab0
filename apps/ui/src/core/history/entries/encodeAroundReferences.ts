import { aroundReferences } from '@pelmor/engine';

/** A `{{reference}}` must stay readable to be filled. */
export const encodeAroundReferences = (text: string): string => aroundReferences(text, encodeURIComponent);

/*
 * Offers the document header as the view for the `documentHeader` slot.
 */
import type { Feature } from '../feature/Feature';
import { DocumentHeader } from './DocumentHeader';

export const documentHeaderFeature = {
  items: [{ slot: 'documentHeader', View: DocumentHeader }],
} satisfies Feature;

import type { LinkedContent } from './findMatchesInDocument';

export const linkedContent: LinkedContent = () => [];

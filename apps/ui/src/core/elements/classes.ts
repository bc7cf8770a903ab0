import { extendTailwindMerge } from 'tailwind-merge';

/** Else its own text sizes would be taken for colours. */
const merge = extendTailwindMerge({ extend: { theme: { text: ['2xs', 'ui'] } } });

/** Joins class names, leaving out what is switched off; of two that set the same thing, the later holds. */
export const classes = (...names: (string | false | null | undefined)[]): string => merge(names);

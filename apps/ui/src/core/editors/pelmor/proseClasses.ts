import './prose.css';

/** The look of a document's text, also for markdown that is shown elsewhere. */
export const proseClasses = 'pelmor-prose text-base text-text';
export const previewProseClasses = proseClasses.replace('text-base', 'text-preview');

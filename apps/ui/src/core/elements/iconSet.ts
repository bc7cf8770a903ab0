// Every icon of the library: loaded only when a plugin names one.
export { icons } from 'lucide-react';

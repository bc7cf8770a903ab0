// One module for both: the library knows only the schemas that its own copy has made.
export * from './queryLanguage';
export * from './readSchema';

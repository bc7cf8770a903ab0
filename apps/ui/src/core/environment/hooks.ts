export * from './environmentMutations';
export * from './environmentQueries';

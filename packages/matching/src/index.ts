export { FuzzyPatternMatcher, type MatchFragment, MatchingMode } from './FuzzyPatternMatcher';
export { matchesFileMask } from './matchesFileMask';
export { type PathMatch, scorePathList } from './scorePaths';

export { FuzzyPatternMatcher, type MatchFragment, MatchingMode } from './FuzzyPatternMatcher';
export { type PathMatch, scorePathList } from './scorePaths';

export const DEFAULT_PROFILE = 'default';
export const PROFILE_NAME_PATTERN = /^[a-z0-9][a-z0-9-]*$/;

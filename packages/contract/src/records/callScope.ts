/**
 * What a call means, as it was when the user acted: by the time it is handled, the window may show another project.
 * A part that is absent is what the project has chosen when the call is handled.
 */
export interface CallScope {
  /** Null when none was open. */
  project: string | null;
  repository?: string;
  /** Null when HEAD is detached. */
  branch?: string | null;
  activeEnv?: string | null;
  activeProfile?: string | null;
}

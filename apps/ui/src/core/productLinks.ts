/** Addresses that belong to whoever builds and publishes the application; set them for the build. */
export const productLinks = {
  documentation: import.meta.env.PELMOR_DOCUMENTATION_URL ?? 'https://pelmor.example/docs',
  /** A service that answers with the request it got. */
  echo: import.meta.env.PELMOR_ECHO_URL ?? 'https://echo.pelmor.example',
  issues: import.meta.env.PELMOR_ISSUES_URL ?? 'https://pelmor.example/issues',
  website: import.meta.env.PELMOR_WEBSITE_URL ?? 'https://pelmor.example',
};

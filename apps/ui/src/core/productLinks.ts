/** Addresses that belong to whoever builds and publishes the application; set them for the build. */
export const productLinks = {
  chat: import.meta.env.PELMOR_CHAT_URL ?? 'https://pelmor.example/chat',
  documentation: import.meta.env.PELMOR_DOCUMENTATION_URL ?? 'https://pelmor.example/docs',
  /** A service that answers with the request it got. */
  echo: import.meta.env.PELMOR_ECHO_URL ?? 'https://echo.pelmor.example',
  issues: import.meta.env.PELMOR_ISSUES_URL ?? 'https://pelmor.example/issues',
  repository: import.meta.env.PELMOR_REPOSITORY_URL ?? 'https://pelmor.example/source',
  website: import.meta.env.PELMOR_WEBSITE_URL ?? 'https://pelmor.example',
};

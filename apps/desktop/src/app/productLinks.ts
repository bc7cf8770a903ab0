/** Where the Help menu leads; a build of one's own sets its own. */
export const productLinks = {
  documentation: process.env.PELMOR_DOCUMENTATION_URL ?? 'https://pelmor.example/docs',
  issues: process.env.PELMOR_ISSUES_URL ?? 'https://pelmor.example/issues',
  website: process.env.PELMOR_WEBSITE_URL ?? 'https://pelmor.example',
};

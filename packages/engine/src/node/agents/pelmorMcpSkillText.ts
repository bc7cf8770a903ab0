import { productLinks } from '@pelmor/contract';

/** The `SKILL.md` that teaches an agent the tools of `pelmor mcp-stdio`. */
export const pelmorMcpSkillText = `---
name: pelmor-mcp
description: Run and verify .pelm API requests via the pelmor-mcp MCP tools — list requests, execute them for real, read structured results, and record them back into the file.
---

# Pelmor MCP — Running & Verifying .pelm Requests

\`.pelm\` files describe HTTP, GraphQL, WebSocket and gRPC requests. How to write them is in the \`pelmor\` skill, which the
Pelmor application installs${productLinks.documentation ? `, and at ${productLinks.documentation}` : ''}. This skill is about sending them for real and checking
what comes back: a request that looks well formed can still be wrong.

## Tools

| Tool | Use it to |
| --- | --- |
| \`list_pelm_files\` | Get the paths of the project's documents. |
| \`list_requests\` | Get label, uid, method and address of each section of a document. Nothing is sent. |
| \`run_request\` | Send one section or a whole document, and get pass or fail, status, timing, headers and body. |
| \`write_result\` | Record one result in the document that it came from. |
| \`list_environments\` | Get the project's profiles and their environments. |
| \`select_environment\` | Choose the variables of all later runs, and get their names. |

## Workflow

1. Look at what the project has, with \`list_pelm_files\` and \`list_requests\`, before you write or send anything.
2. Send with \`run_request\`; \`sectionLabel\` picks one request. What a request captures serves all later calls as
   \`{{process.name}}\` in the same environment, so log in once for each.
3. Read the result. On a failure, or a status outside 2xx, read \`error\` or \`body\`, mend the block and send again. On a
   success, still check that the body says what it should.
4. If the user wants a record, pass one \`results[i].result\` and the request's uid to \`write_result\`. It puts a \`response\`
   block after the request, under the heading "## Response recorded", in place of an earlier record. Never write such a
   block by hand. The \`pelmor-rest-api\` plugin draws it; without that it stays readable YAML.

## Environment variables & multiple profiles

The profile "default" is \`.pelmor/env-public.yaml\` with \`.pelmor/env-private.yaml\`; any other is
\`.pelmor/env-<profile>-public.yaml\` with \`.pelmor/env-<profile>-private.yaml\`. Their top-level keys are environments. An
environment's \`children\` inherit its \`variables\`, and are named by dotted paths such as \`staging.eu\`.
Files such as \`.env.staging\` are environments, too.

- Call \`list_environments\` first. Until you select an environment or pass \`envFile\` or \`envVars\`, only the \`.env\` files
  of the project and of the document's folders give variables their values.
- \`select_environment\` holds for the rest of the session, whatever the Pelmor window shows as active. It needs an
  \`environment\` where the profile's environments give a variable different values.
- Never guess a profile or a value. Where there is more than one to choose from, ask the user.
- Values are never returned. Private files may hold secrets: don't print them or copy them into a document.
- When a variable is unresolved, tell the user the error as it stands.
- When a result differs from what the user sees in Pelmor, say so plainly.

## Caveats

- \`write_result\` locks no file. Don't use it on a document that has unsaved edits in Pelmor.
- These tools are for interactive authoring. For CI/CD validation, prefer \`pelmor run --json\`.
`;

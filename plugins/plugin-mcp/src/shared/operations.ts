/*
 * Describes, for each operation that acts on something, which field holds its name, which
 * operation lists the choices and under which key, and where its arguments go. Other code asks
 * `subjectOf` instead of comparing operations itself.
 */
import type { McpOperation } from '@pelmor/sdk';

/** What an operation acts on, and how the server lists those. */
export interface Subject {
  noun: string;
  attribute: 'toolName' | 'resourceUri' | 'promptName';
  listedBy: McpOperation;
  listField: string;
  /**
   * Left out for `read_resource`, which takes a uri and no arguments.
   */
  argumentsField?: 'toolArgs' | 'promptArgs';
}

export const OPERATION_LABELS: Record<McpOperation, string> = {
  list_tools: 'List tools',
  call_tool: 'Call tool',
  list_resources: 'List resources',
  read_resource: 'Read resource',
  list_prompts: 'List prompts',
  get_prompt: 'Get prompt',
};

/**
 * Accepts any value, as it may come straight from a node's attributes. Listings and unknown values
 * give undefined.
 */
export function subjectOf(operation: unknown): Subject | undefined {
  switch (operation) {
    case 'call_tool':
      return {
        noun: 'tool',
        attribute: 'toolName',
        listedBy: 'list_tools',
        listField: 'tools',
        argumentsField: 'toolArgs',
      };
    case 'read_resource':
      return {
        noun: 'resource',
        attribute: 'resourceUri',
        listedBy: 'list_resources',
        listField: 'resources',
      };
    case 'get_prompt':
      return {
        noun: 'prompt',
        attribute: 'promptName',
        listedBy: 'list_prompts',
        listField: 'prompts',
        argumentsField: 'promptArgs',
      };
    default:
      return undefined;
  }
}

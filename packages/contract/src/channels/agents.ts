import { change, request } from '../channel';

export interface Outcome {
  success: boolean;
  message?: string;
}

/** `command` is what the user can run by hand instead. */
export interface CliCommandResult extends Outcome {
  command?: string;
}

export const cliChannels = {
  'cli:isInstalled': request<() => boolean>(),
  'cli:comesWithPackage': request<() => boolean>(),
  'cli:install': request<() => CliCommandResult>(),
  'cli:uninstall': request<() => CliCommandResult>(),
  'cli:showInstructions': request<() => void>(),
};

export const skillChannels = {
  'skills:setClaude': request<(enabled: boolean) => Outcome>(),
  'skills:setCodex': request<(enabled: boolean) => Outcome>(),
};

export const mcpChannels = {
  'mcp:initialize': change<() => Outcome>(),
  'mcp:disable': change<() => Outcome>(),
  'mcp:status': request<() => { registered: boolean; cliInstalled: boolean }>(),
};

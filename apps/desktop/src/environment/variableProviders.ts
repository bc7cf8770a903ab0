import { VariableProviders } from '@pelmor/engine';
import { appLogger } from '../log/appLogger';

/** The namespaces of variables that the core parts of plugins fill. */
export const variableProviders = new VariableProviders((level, message, details) =>
  appLogger.log(level === 'warning' ? 'warn' : level, 'plugin', message, details),
);

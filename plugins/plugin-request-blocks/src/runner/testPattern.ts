/*
 * Tests an expression in a `node:vm` context, whose timeout can end it midway.
 */
import { PATTERN_LIMIT_MS, type TestPattern, tooSlow } from '../shared/assertionOperators';

export const testPattern: TestPattern = async (pattern, text) => {
  const { runInNewContext } = await import('node:vm');
  try {
    return runInNewContext(
      'new RegExp(pattern).test(text)',
      { pattern, text },
      { timeout: PATTERN_LIMIT_MS },
    );
  } catch (error) {
    // Other errors, such as that of an invalid expression, pass through unchanged.
    throw (error as NodeJS.ErrnoException).code === 'ERR_SCRIPT_EXECUTION_TIMEOUT' ? tooSlow() : error;
  }
};

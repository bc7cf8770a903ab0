import { defineConfig } from 'vitest/config';

/** These tests share the one package that a machine can have installed. `.ci/run` runs them. */
export default defineConfig({
  test: {
    root: import.meta.dirname,
    fileParallelism: false,
    testTimeout: 180_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 20_000 } },
  },
});

export function build(): Promise<void>;
export const options: import('esbuild').BuildOptions;

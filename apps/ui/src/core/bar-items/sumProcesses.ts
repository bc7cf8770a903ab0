import type { ProcessMetric } from '@pelmor/contract';

export interface ProcessSum {
  type: string;
  mb: number;
  cpu: number;
}

const sumOf = (type: string, processes: ProcessMetric[]): ProcessSum => ({
  type,
  mb: processes.reduce((sum, { memory }) => sum + memory / 1024, 0),
  cpu: processes.reduce((sum, { cpu }) => sum + cpu, 0),
});

/** One sum for each type, in the order in which the types first occur. */
export function sumProcesses(all: ProcessMetric[]): { processes: ProcessSum[]; total: ProcessSum } {
  const types = [...new Set(all.map(({ type }) => type))];
  const ofType = (type: string) => all.filter((process) => process.type === type);
  return { processes: types.map((type) => sumOf(type, ofType(type))), total: sumOf('Total', all) };
}

import { useQuery } from '@tanstack/react-query';
import { bridge } from '../bridge';
import { cacheKeys } from '../cache/cacheKeys';

async function readStatus() {
  const [isInstalled, comesWithPackage] = await Promise.all([
    bridge.cli.isInstalled(),
    bridge.cli.comesWithPackage(),
  ]);
  return { isInstalled, comesWithPackage };
}

/** Whether a terminal finds the `pelmor` command. Not `cli.installed`: a reset clears that, and the command stays. */
export const useCliStatus = () =>
  useQuery({ queryKey: cacheKeys.cliInstalled(), queryFn: readStatus, retry: false, retryOnMount: true });

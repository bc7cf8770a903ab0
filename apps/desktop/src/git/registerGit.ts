import { registerUntimed } from '../ipc/ipcActivityTracker';
import { appLogger, messageOf } from '../log/appLogger';
import { watchRepositories } from './RepositoryWatcher';
import {
  registerGitBranchHandlers,
  registerGitHandlers,
  registerRepoSelectionIpc,
} from './registerGitChannels';
import { removeLeftHelpers } from './withHelperFolder';

export function registerGit(): void {
  registerUntimed(registerGitBranchHandlers);
  registerGitHandlers();
  registerRepoSelectionIpc();
  watchRepositories();
  removeLeftHelpers().catch((failure) =>
    appLogger.warn('git', 'The helpers of an earlier run could not be removed', messageOf(failure)),
  );
}

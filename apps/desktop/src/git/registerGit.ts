import { registerUntimed } from '../ipc/ipcActivityTracker';
import { watchRepositories } from './RepositoryWatcher';
import {
  registerGitBranchHandlers,
  registerGitHandlers,
  registerRepoSelectionIpc,
} from './registerGitChannels';

export function registerGit(): void {
  registerUntimed(registerGitBranchHandlers);
  registerGitHandlers();
  registerRepoSelectionIpc();
  watchRepositories();
}

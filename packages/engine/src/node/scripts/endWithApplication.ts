import { type ChildProcess, spawn } from 'node:child_process';

const running = new Set<ChildProcess>();
let watcher: ReturnType<typeof startWatcher> | undefined;

/** A script has no end of its own: it may loop for ever. Windows ends child processes with their parent. */
export function endWithApplication(script: ChildProcess): void {
  if (process.platform === 'win32' || !script.pid) return;
  watcher ??= startWatcher();
  running.add(script);
  tellWatcher();
  script.once('exit', () => {
    running.delete(script);
    tellWatcher();
  });
}

/** The whole list each time, so that no process id outlives its script. */
const tellWatcher = () => watcher?.stdin.write(`${Array.from(running, ({ pid }) => pid).join(' ')}\n`);

/** A killed application ends nothing. This shell sees its input end then, and ends the scripts. */
function startWatcher() {
  process.once('exit', () => {
    for (const script of running) script.kill('SIGKILL');
  });
  const shell = spawn('/bin/sh', ['-c', 'while read -r line; do scripts=$line; done; kill -9 $scripts'], {
    cwd: '/',
    env: {},
    // Ctrl+C in a terminal would end it before the application.
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  // Without a shell, scripts still run.
  shell.on('error', () => {});
  shell.stdin.on('error', () => {});
  shell.unref();
  return shell;
}

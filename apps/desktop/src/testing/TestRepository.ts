/*
 * Drives the installed git program in a folder, so that tests work on real commits, clones and
 * conflicts. create() and cloneTo() both end in identify(), without which a commit could fail for
 * want of an author or ask for a signature; the plain constructor skips that step. commit() and
 * merge() build on git() and write().
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

type Version = string | Buffer | null;

/** A real repository, handled as in a terminal. */
export class TestRepository {
  constructor(readonly folder: string) {}

  static create(folder: string, ...options: string[]): TestRepository {
    mkdirSync(folder, { recursive: true });
    const repository = new TestRepository(folder);
    repository.git('init', '-q', '-b', 'main', ...options);
    return repository.identify();
  }

  cloneTo(folder: string, ...options: string[]): TestRepository {
    this.git('clone', '-q', ...options, `file://${this.folder}`, folder);
    return new TestRepository(folder).identify();
  }

  /** Whatever the machine's own configuration says. */
  identify(): this {
    this.git('config', 'user.name', 'Ada Tester');
    this.git('config', 'user.email', 'ada@example.com');
    this.git('config', 'commit.gpgSign', 'false');
    this.git('config', 'pull.rebase', 'false');
    return this;
  }

  git(...args: string[]): string {
    // A non-zero exit throws. Trimming also takes the leading space of the first line, so " M
    // a.txt" from a short status becomes "M a.txt".
    return execFileSync('git', args, { cwd: this.folder, encoding: 'utf8', stdio: 'pipe' }).trim();
  }

  write(files: Record<string, string | Buffer>, mode?: number): void {
    for (const [name, text] of Object.entries(files)) {
      mkdirSync(dirname(join(this.folder, name)), { recursive: true });
      // The mode counts for a file that is created here; an existing one keeps its own.
      writeFileSync(join(this.folder, name), text, { mode });
    }
  }

  read(name: string): string {
    return readFileSync(join(this.folder, name), 'utf8');
  }

  /** Merges the branch `theirs` into `main`, up to its conflicts. Null is a file that a version lacks. */
  merge(files: Record<string, [base: Version, ours: Version, theirs: Version]>): void {
    const commitVersion = (message: string, version: 0 | 1 | 2) => {
      // The version is an index into the tuple: with ['1', '2', null], Base writes 1, Ours writes
      // 2 and Theirs deletes the file, which ends in a conflict.
      for (const [name, { [version]: content }] of Object.entries(files)) {
        if (content === null) rmSync(join(this.folder, name), { force: true });
        else this.write({ [name]: content });
      }
      this.commit(message);
    };
    commitVersion('Base', 0);
    this.git('checkout', '-q', '-B', 'theirs');
    commitVersion('Theirs', 2);
    this.git('checkout', '-q', 'main');
    commitVersion('Ours', 1);
    // git merge exits with 1 on a conflict, for which git() would throw; spawnSync just returns.
    spawnSync('git', ['merge', 'theirs'], { cwd: this.folder });
  }

  /** Gives back the commit's hash. */
  commit(message: string, files: Record<string, string> = {}): string {
    this.write(files);
    this.git('add', '-A');
    this.git('commit', '-q', '--allow-empty', '-m', message);
    return this.git('rev-parse', 'HEAD');
  }
}

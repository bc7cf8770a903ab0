import { readFileSync, writeFileSync } from 'node:fs';
import type { Bounds } from '../index';

interface Look {
  bounds: Bounds | null;
  /** Declarations for the root of a document: the colours of the page's theme. */
  theme: string;
}

/** How the last window looked, so that the next start opens one like it and not a white one of any size. */
export class LastLook {
  private look: Look = { bounds: null, theme: '' };

  constructor(private readonly file: string) {
    try {
      this.look = { ...this.look, ...JSON.parse(readFileSync(file, 'utf8')) };
    } catch {
      // The first start, or nothing that a window needs.
    }
  }

  get theme(): string {
    return this.look.theme;
  }
  set theme(theme: string) {
    this.look.theme = theme.includes('<') ? '' : theme;
  }

  keep(bounds: Bounds): void {
    this.look.bounds = bounds;
    try {
      writeFileSync(this.file, JSON.stringify(this.look));
    } catch {
      // It is only a matter of looks.
    }
  }

  get browserArguments(): string[] {
    const { bounds } = this.look;
    if (!bounds) return [];
    return [`--window-size=${bounds.width},${bounds.height}`, `--window-position=${bounds.x},${bounds.y}`];
  }

  get style(): string {
    return this.look.theme ? `<style>:root { ${this.look.theme} }</style>` : '';
  }
}

import { readFileSync, writeFileSync } from 'node:fs';
import type { Bounds } from '../index';

interface Appearance {
  bounds: Bounds | null;
  /** Declarations for the root of a document: the colours of the page's theme. */
  theme: string;
}

/** How the last window looked, so that the next start opens one like it and not a white one of any size. */
export class LastAppearance {
  private appearance: Appearance = { bounds: null, theme: '' };

  constructor(private readonly file: string) {
    try {
      this.appearance = { ...this.appearance, ...JSON.parse(readFileSync(file, 'utf8')) };
    } catch {
      // The first start, or nothing that a window needs.
    }
  }

  get theme(): string {
    return this.appearance.theme;
  }
  set theme(theme: string) {
    this.appearance.theme = theme.includes('<') ? '' : theme;
  }

  keep(bounds: Bounds): void {
    this.appearance.bounds = bounds;
    try {
      writeFileSync(this.file, JSON.stringify(this.appearance));
    } catch {
      // It is only a matter of looks.
    }
  }

  get browserArguments(): string[] {
    const { bounds } = this.appearance;
    if (!bounds) return [];
    return [`--window-size=${bounds.width},${bounds.height}`, `--window-position=${bounds.x},${bounds.y}`];
  }

  get style(): string {
    return this.appearance.theme ? `<style>:root { ${this.appearance.theme} }</style>` : '';
  }
}

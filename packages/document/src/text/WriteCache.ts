import type { BlockNode } from '@pelmor/contract';

interface Results {
  nodes: readonly BlockNode[];
  byName: Map<string, unknown>;
}

class OutOfTime extends Error {}

/**
 * For whoever writes one document again and again with one schema, and hands in the same objects for unchanged nodes:
 * only what changed is then written, and the saved text is read once.
 */
export class WriteCache {
  private readonly byNode = new WeakMap<BlockNode, Results>();
  private readonly byFirstNode = new WeakMap<BlockNode, Results>();
  private readonly bySavedText = new Map<string, unknown>();
  private savedText: string | undefined;
  private limit: { milliseconds: number; end?: number } | undefined;

  /**
   * Works on a write for a moment. Nothing comes back while some of it is left; the next call goes on from the results
   * that this one has made.
   */
  tryWithin<Result>(milliseconds: number, write: () => Result): Result | undefined {
    this.limit = { milliseconds };
    try {
      return write();
    } catch (error) {
      if (error instanceof OutOfTime) return undefined;
      throw error;
    } finally {
      this.limit = undefined;
    }
  }

  /** The time begins with the first new result, or a slow machine would never get to one. */
  private checkTime(): void {
    if (!this.limit) return;
    const { milliseconds, end } = this.limit;
    if (end === undefined) this.limit.end = Date.now() + milliseconds;
    else if (Date.now() > end) throw new OutOfTime();
  }

  private remember<Result>(results: Map<string, unknown>, name: string, make: () => Result): Result {
    if (!results.has(name)) {
      this.checkTime();
      results.set(name, make());
    }
    return results.get(name) as Result;
  }

  /** The results that are kept while these nodes, and no others, stand together. */
  resultsOf(nodes: readonly BlockNode[]): Map<string, unknown> {
    const [first] = nodes;
    if (!first) return this.bySavedText;
    const known = nodes.length === 1 ? this.byNode : this.byFirstNode;
    let results = known.get(first);
    if (results?.nodes.length !== nodes.length || results.nodes.some((node, at) => node !== nodes[at])) {
      results = { nodes, byName: new Map() };
      known.set(first, results);
    }
    return results.byName;
  }

  ofNodes<Result>(nodes: readonly BlockNode[], name: string, make: () => Result): Result {
    return this.remember(this.resultsOf(nodes), name, make);
  }

  useSavedText(text: string): void {
    if (text !== this.savedText) this.bySavedText.clear();
    this.savedText = text;
  }

  ofSavedText<Result>(name: string, make: () => Result): Result {
    return this.remember(this.bySavedText, name, make);
  }
}

import type { BlockNode } from '@pelmor/contract';
import type { PasteBlockExtension, PasteBlockOwner, PastePatternHandler } from '@pelmor/sdk/ui';
import type { EditorView } from '@tiptap/pm/view';
import type { Unregister } from '../../../../plugins/Registry';
import { pasteLogger } from '../../../log/Logger';

function refuse(reason: string): Unregister {
  pasteLogger.warn(reason);
  return () => {};
}

function addTo<Entry>(entries: Set<Entry>, entry: Entry): Unregister {
  entries.add(entry);
  return () => void entries.delete(entry);
}

/** What plugins have to say about pastes. It is loaded with them, before any editor: `handlePaste` does the routing. */
export class PasteOrchestrator {
  private readonly blockOwners = new Map<string, PasteBlockOwner>();
  private readonly blockExtensions = new Set<PasteBlockExtension>();
  private readonly patternHandlers = new Set<{ pluginId: string; handler: PastePatternHandler }>();

  ownerOf(blockType: string): PasteBlockOwner | undefined {
    return this.blockOwners.get(blockType);
  }

  isRegisteredBlockType(blockType: string): boolean {
    return this.blockOwners.has(blockType);
  }

  registerBlockOwner(blockType: string, owner: PasteBlockOwner, pluginId: string): Unregister {
    if (this.blockOwners.has(blockType)) {
      return refuse(`Block type "${blockType}" already has an owner. Plugin "${pluginId}" cannot override.`);
    }
    this.blockOwners.set(blockType, owner);
    return () => void this.blockOwners.delete(blockType);
  }

  registerBlockExtension(extension: PasteBlockExtension, pluginId: string): Unregister {
    const { blockType } = extension;
    const owner = this.blockOwners.get(blockType);
    if (!owner)
      return refuse(`Cannot extend block "${blockType}" - no owner registered yet. Plugin: ${pluginId}`);
    if (!owner.allowExtensions)
      return refuse(`Block "${blockType}" does not allow extensions. Plugin: ${pluginId}`);
    return addTo(this.blockExtensions, extension);
  }

  registerPatternHandler(handler: PastePatternHandler, pluginId: string): Unregister {
    return addTo(this.patternHandlers, { pluginId, handler });
  }

  /** Offers a text to the pattern handlers, until one has inserted something. */
  handlePatternText(view: EditorView, text: string, html?: string): boolean {
    return [...this.patternHandlers].some(({ pluginId, handler }) => {
      try {
        return handler.canHandle(text, html) && handler.handle(text, html, view);
      } catch (failure) {
        pasteLogger.error(`Error in the pattern handler of plugin "${pluginId}":`, failure);
        return false;
      }
    });
  }

  /** A block as its owner and then the extensions, in the order of their registration, make it. */
  processBlock(block: BlockNode): BlockNode {
    const owner = this.blockOwners.get(block.type);
    if (!owner) return block;
    let result = owner.processBlock?.(block) ?? block;
    for (const extension of this.blockExtensions) {
      if (extension.blockType !== block.type) continue;
      try {
        result = extension.extendBlock(result, { isTransient: true });
      } catch (failure) {
        pasteLogger.error(`Error in block extension for "${block.type}":`, failure);
      }
    }
    if (!Array.isArray(result.content)) return result;
    return { ...result, content: result.content.map((child) => this.processBlock(child)) };
  }
}

export const pasteOrchestrator = new PasteOrchestrator();

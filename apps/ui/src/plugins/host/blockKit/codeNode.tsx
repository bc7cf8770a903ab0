// biome-ignore-all lint/correctness/noComponentHookFactories: each is made once, with its node type
import { valueToText } from '@pelmor/engine';
import type { BlockViewProps, CodeBlockOptions } from '@pelmor/sdk/ui';
import type { Node as NodeExtension } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { NodeSelection } from '@tiptap/pm/state';
import { BlockAction } from '../../../core/editors/pelmor/blocks/BlockAction';
import { CodeEditor, editorParts, loadEditorParts } from '../lateEditorParts';
import { blockNode, isReadOnly } from './blockNodes';

const LINE_HEIGHT = 20;
const PADDING = 12;
/** Beyond this the editor scrolls, and draws only the lines that show. */
const MOST_LINES = 30;

/**
 * A null or missing body counts as empty text.
 */
const bodyOf = ({ attrs }: Node): string => valueToText(attrs.body ?? '');
/**
 * Asks for the loaded parts at each call, since they arrive after this module has been evaluated.
 */
const findJsonProblems = (text: string) => editorParts().findJsonProblems(text);

async function format({ node, updateAttributes }: BlockViewProps): Promise<void> {
  const body = (await loadEditorParts()).formatJsonWithTemplates(bodyOf(node));
  // A body that is already in shape isn't written again, which keeps an empty change out of the
  // undo history.
  if (body !== node.attrs.body) updateAttributes({ body });
}

/**
 * True only when the block is selected as a whole, not for a cursor somewhere in the text. The
 * code editor takes this as its autofocus, so a code block that was just inserted gets the
 * keyboard.
 */
function isSelected({ editor: { state }, getPos }: BlockViewProps): boolean {
  return state.selection instanceof NodeSelection && state.selection.from === getPos();
}

/**
 * Builds on blockNode and adds a body attribute with a code editor for it. The options that begin
 * with "use" are hooks: Code calls them before any condition, so that their order stays the same
 * when the code is hidden.
 */
export function codeNode(options: CodeBlockOptions): NodeExtension {
  const { lang, validateFn, useExtensions = () => undefined, attributes, Actions, Body } = options;
  // A fixed validator is wrapped as a hook, so Code has one way to ask for it. If that yields
  // nothing, JSON gets the built-in check and other languages get none.
  const { useValidateFn = () => validateFn } = options;
  const { Above, aboveHeight = 0, showsCode = () => true } = options;
  const languageOf = (node: Node) => (typeof lang === 'string' ? lang : lang(node));

  function bodyHeight(node: Node): number {
    if (!showsCode(node)) return aboveHeight;
    // An empty JSON body shows its braces.
    const lines = bodyOf(node) === '' && languageOf(node) === 'json' ? 3 : bodyOf(node).split('\n').length;
    // Two lines with nothing above give 2 * 20 + 12 = 52. A hundred lines count as 30 and give
    // 612, the same limit as the maxHeight in Code, so the two must change together.
    return aboveHeight + Math.min(lines, MOST_LINES) * LINE_HEIGHT + PADDING;
  }

  function Code(properties: BlockViewProps) {
    const language = languageOf(properties.node);
    const extensions = useExtensions(properties);
    const validate = useValidateFn(properties);
    return (
      <>
        {Above && <Above {...properties} />}
        {showsCode(properties.node) && (
          <div style={{ maxHeight: MOST_LINES * LINE_HEIGHT + PADDING }}>
            <CodeEditor
              tiptapProps={properties}
              lang={language}
              readOnly={isReadOnly(properties)}
              autofocus={isSelected(properties)}
              validateFn={validate ?? (language === 'json' ? findJsonProblems : undefined)}
              extensions={extensions}
            />
          </div>
        )}
        {Body && <Body {...properties} />}
      </>
    );
  }

  // Format shows only for JSON that is visible and editable. The language is asked for at each
  // render, since it may depend on the node.
  const CodeActions = (properties: BlockViewProps) => (
    <>
      {Actions && <Actions {...properties} />}
      {languageOf(properties.node) === 'json' && showsCode(properties.node) && !isReadOnly(properties) && (
        <BlockAction onClick={() => void format(properties)}>Format</BlockAction>
      )}
    </>
  );

  // The spread must come first: the wrappers then replace the Actions and Body of the options and
  // draw them inside. Attributes work the other way round, so a body default from the options wins
  // over the empty text.
  return blockNode({
    ...options,
    attributes: { body: '', ...attributes },
    Actions: CodeActions,
    Body: Code,
    bodyHeight,
  }).extend({
    // A new block takes the very next key, so its editor must be there by then.
    onBeforeCreate: () => void loadEditorParts(),
  });
}

/*
 * Builds two tables that answer the module names in a plugin bundle with the page's own stores,
 * registries and functions, so that a plugin works on the same state as the application. The first
 * table is complete once this module has been evaluated, since its values are the live objects
 * themselves. The values of the second are functions that give a promise, so their code is fetched
 * only when one is called. Most entries pass a member on as it is; getRequest is wrapped here,
 * because a request may need the legacy script runner, which is itself fetched late.
 */
import { getRequest, parseCookies, type RunPreRequestScript } from '@pelmor/engine';
import { getQueryClient } from '../../core/cache/queryClient';
import { useEditorStore } from '../../core/drafts/useEditorStore';
import { previewProseClasses, proseClasses } from '../../core/editors/pelmor/proseClasses';
import { usePelmorEditorStore } from '../../core/editors/pelmor/usePelmorEditorStore';
import { registerCustomVariableHighlighter } from '../../core/editors/pelmor/variables/variableValues';
import { useActiveEnvironment, useEnvironments } from '../../core/environment/hooks';
import { getResponsePanelPosition } from '../../core/panels/responsePanelPosition';
import { usePanelStore } from '../../core/panels/usePanelStore';
import { hookRegistry, PipelineStage } from '../../core/request-engine/pipeline';
import { requestOrchestrator } from '../../core/request-engine/requestOrchestrator';
import { replaceProcessVariablesInText } from '../../core/request-engine/runtimeVariables';
import { useResponseStore } from '../../core/request-engine/stores/responseStore';
import { historyAdapterRegistry } from '../historyRegistries';
import { emitPluginEvent } from '../pluginEvents';
import { useEditorEnhancementStore } from '../useEditorEnhancementStore';
import { getContextMenuItems, usePluginStore } from '../usePluginStore';
import { expandLinkedBlocksInDoc } from './context/editorMembers';
import { requestUtils } from './context/requestMembers';
import { loadEditorParts } from './lateEditorParts';
import { getToolCapabilityProvider, useToolCapabilityProvider } from './toolCapabilityRegistry';

/**
 * The import runs when a script has to run, not when the page starts, and later calls get the
 * module that is already loaded. The arguments go on unchanged, and a failed import rejects the
 * promise like a failed script.
 */
const runLegacyScript: RunPreRequestScript = async (...given) =>
  (await import('../../core/request-engine/legacyScript/runPreRequestScript')).runScriptOverVariables(
    ...given,
  );

/**
 * Fills in the script runner as the fourth argument, so a bundle calls getRequest with a section,
 * an id and variables only. A fourth argument from the caller is dropped. In the map this entry
 * must stay after the spread of requestUtils, or a member of the same name there would win over
 * it.
 */
const getScriptedRequest: typeof getRequest = (section, id, variables) =>
  getRequest(section, id, variables, runLegacyScript);

/** The page's own part of the module map. Published bundles rely on these keys, wherever the code has moved since. */
export const applicationModules = {
  '@/core/editors/pelmor/PelmorEditor': {
    useEditorStore,
    usePelmorEditorStore,
    proseClasses,
    previewProseClasses,
  },
  '@/core/editors/pelmor/utils/expandLinkedBlocks': { expandLinkedBlocksInDoc },
  '@/core/request-engine/getRequestFromJson': { ...requestUtils, getRequest: getScriptedRequest },
  '@/core/request-engine/stores/responseStore': { useResponseStore },
  '@/core/request-engine/requestOrchestrator': { requestOrchestrator },
  '@/core/request-engine/runtimeVariables': { replaceProcessVariablesInText },
  '@/core/request-engine/pipeline': { hookRegistry, PipelineStage },
  '@/core/history/adapterRegistry': { historyAdapterRegistry },
  '@/core/stores/panelStore': { usePanelStore },
  '@/core/stores/responsePanelPosition': { getResponsePanelPosition },
  '@/core/environment/hooks': { useActiveEnvironment, useEnvironments },
  '@/core/tools/toolCapabilityRegistry': { getToolCapabilityProvider, useToolCapabilityProvider },
  '@pelmor/sdk/shared': { parseCookies },
  '@/plugins': { useEditorEnhancementStore, usePluginStore, emitPluginEvent, getContextMenuItems },
  '@/main': { getQueryClient },
};

/** Those that join the map only for a bundle that names them. */
export const largeApplicationModules = {
  '@/core/elements/Markdown': () => import('../../core/elements/Markdown'),
  '@/core/file-system/hooks/useFileSystem': async () => ({
    prosemirrorToMarkdown: (await loadEditorParts()).prosemirrorToMarkdown,
  }),
  '@/core/editors/pelmor/extensions': async () => ({
    pelmorExtensions: (await loadEditorParts()).pelmorExtensions,
    registerCustomVariableHighlighter,
  }),
  '@/core/editors/pelmor/markdownConverter': async () => ({
    parseMarkdown: (await loadEditorParts()).parseMarkdown,
  }),
};

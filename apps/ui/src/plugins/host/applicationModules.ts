import { parseCookies } from '@pelmor/engine';
import { getQueryClient } from '../../core/cache/queryClient';
import { useActiveEnvironment, useEnvironments } from '../../core/environment/hooks';
import { getResponsePanelPosition } from '../../core/panels/responsePanelPosition';
import { usePanelStore } from '../../core/panels/usePanelStore';
import { historyAdapterRegistry } from '../historyRegistries';
import { emitPluginEvent } from '../pluginEvents';
import { useEditorEnhancementStore } from '../useEditorEnhancementStore';
import { getContextMenuItems, usePluginStore } from '../usePluginStore';
import { getToolCapabilityProvider, useToolCapabilityProvider } from './toolCapabilityRegistry';

/** The page's own part of the module map. Published bundles rely on these keys, wherever the code has moved since. */
export const applicationModules = {
  '@/core/history/adapterRegistry': { historyAdapterRegistry },
  '@/core/stores/panelStore': { usePanelStore },
  '@/core/stores/responsePanelPosition': { getResponsePanelPosition },
  '@/core/environment/hooks': { useActiveEnvironment, useEnvironments },
  '@/core/tools/toolCapabilityRegistry': { getToolCapabilityProvider, useToolCapabilityProvider },
  '@pelmor/sdk/shared': { parseCookies },
  '@/plugins': { useEditorEnhancementStore, usePluginStore, emitPluginEvent, getContextMenuItems },
  '@/main': { getQueryClient },
};

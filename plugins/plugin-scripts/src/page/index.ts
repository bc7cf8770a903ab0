import type { PluginFactory } from '@pelmor/sdk/ui';
import { type Execute, registerScriptHooks } from '../shared/registerScriptHooks';
import { scriptBlocks } from './scriptBlocks';

const execute: Execute = async (language, wrapper, payload, folder) => {
  const script = window.bridge?.script;
  if (!script) throw new Error('The window has no connection to the application.');
  const run = { ...payload, partOfSend: { folder } };
  return language === 'python'
    ? script.executePython({ ...run, pythonWrapper: wrapper })
    : script.executeNode({ ...run, nodeHostWrapper: wrapper });
};

const plugin: PluginFactory = (context) => ({
  onload() {
    context.blocks.register('Scripts', scriptBlocks(context.blocks));
    registerScriptHooks(context.pipeline, execute);
  },
});

export default plugin;

import type { PluginFactory, SectionView } from '@pelmor/sdk/ui';
import { type Execute, registerScriptHooks } from '../shared/registerScriptHooks';
import { scriptBlocks } from './scriptBlocks';

const execute: Execute = async (language, wrapper, payload, section) => {
  const script = window.bridge?.script;
  if (!script) throw new Error('The window has no connection to the application.');
  const { __scope: scope, __filePath: documentPath } = section as SectionView;
  const run = { ...payload, partOfSend: { scope, documentPath } };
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

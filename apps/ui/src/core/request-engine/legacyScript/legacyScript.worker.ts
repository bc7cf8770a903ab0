import { evaluateScript, type ScriptEnvironment } from './scriptEnvironment';

addEventListener('message', ({ data }: MessageEvent<[string, ScriptEnvironment]>) =>
  postMessage(evaluateScript(...data)),
);

/*
 * Answers `machine` with the computer's host name, read through Node in the main process.
 */
import { hostname } from 'node:os';
import type { MainProcessPluginFactory } from '@pelmor/sdk';

const plugin: MainProcessPluginFactory = ({ ipc }) => ({
  onload: () => ipc.handle('machine', () => hostname()),
});

export default plugin;

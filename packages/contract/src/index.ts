export type { Listener, PageConnection } from './bridge';
export type { Bridge } from './bridgeTable';
export { createBridge } from './bridgeTable';
export * from './channel';
export * from './channels';
export * from './records/log';
export * from './records/request';
export * from './records/settings';
export * from './records/windowState';

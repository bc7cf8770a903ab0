export * from './records/request';

export * from './android';
export * from './apple';
export * from './contents-json';
export * from './standard-layouts';

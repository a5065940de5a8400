/** The images that pages without a host keep themselves, and their way to and from the account. */
export * from './download-states';
export * from './image-blobs';
export type * from './material-records';
export * from './sync-tasks';
export * from './upload-queue';
export * from './uploaded-images';

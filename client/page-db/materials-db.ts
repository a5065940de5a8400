/** The image database of pages without a host, including uploads to the account and downloads from it. */
export * from './download-states';
export * from './image-blobs';
export type * from './material-records';
export * from './sync-tasks';
export * from './upload-queue';
export * from './uploaded-images';

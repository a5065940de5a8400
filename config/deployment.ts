// The URLs of this build's services. None of them is public yet: the names belong to a reserved domain that never
// resolves, and the application works without them.

export const SERVICE_ORIGIN = 'https://glimbra.example';
export const UPDATE_FEED_URL = 'https://updates.glimbra.example/stable';
/** Where crash reports are sent. None are sent while this is empty. */
export const CRASH_REPORT_DSN = '';
export const VASKEL_PORTAL_ORIGIN = 'https://support.glimbra.example';
export const VASKEL_GLIMBRA_PRODUCT_ID = '6f0b5c1e-3a52-4d0e-9b7d-2c8f4e1a7d35';

/** Where the neural networks for removing backgrounds are downloaded from. */
export const DEFAULT_MODEL_BASE_URL = 'https://models.glimbra.example';
export const BACKGROUND_REMOVAL_MODEL_PAGE = 'https://models.glimbra.example/background-removal/snap';
/** SHA-256 of each network's file, in lower-case hex. For now, these are the files that `scripts/models` makes. */
export const BACKGROUND_REMOVAL_DIGESTS = {
  depth: '38e8a9116d2ae6faa593d87ded14eccea1f9aabcecf4c7aa23f3c24f1790756e',
  matting: '5a65ad9af8db0238fbb6ad97730649f87bebe242556c5936e70932be5da56c0d',
  refiner: 'ee16d7d1e03da71d88def150ad59fdd3d05a01ba407288c7473fde3405aac238',
} as const;

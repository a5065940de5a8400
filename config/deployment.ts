// Where this build's services live. None of them is public yet: the names belong to a reserved domain that never
// resolves, and the application works without them.

export const SERVICE_ORIGIN = 'https://glimbra.example';
export const UPDATE_FEED_URL = 'https://updates.glimbra.example/stable';
export const VASKEL_PORTAL_ORIGIN = 'https://support.glimbra.example';
/** What the support portal calls this product. */
export const VASKEL_GLIMBRA_PRODUCT_ID = '6f0b5c1e-3a52-4d0e-9b7d-2c8f4e1a7d35';

/** Whence the neural networks for removing backgrounds are downloaded. */
export const DEFAULT_MODEL_BASE_URL = 'https://models.glimbra.example';
export const BACKGROUND_REMOVAL_MODEL_PAGE = 'https://models.glimbra.example/background-removal/snap';
/** SHA-256 of each network's file, in lower-case hex: for now, of those that `scripts/models` makes. */
export const BACKGROUND_REMOVAL_DIGESTS = {
  depth: '38e8a9116d2ae6faa593d87ded14eccea1f9aabcecf4c7aa23f3c24f1790756e',
  matting: '127331a1eefeafc4d558bb47e4b27db41848c2137328978caabb2c194bf43582',
  refiner: '9cf914a2c33986fe08086e0e8847e25d6572973723896b516d94d37d266ccfb2',
} as const;

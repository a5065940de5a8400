// Where this build's services live. None of them is public yet: the names belong to a reserved domain that never
// resolves, and the application works without them.

export const SERVICE_ORIGIN = 'https://glimbra.example';
export const UPDATE_FEED_URL = 'https://updates.glimbra.example/stable';
export const VASKEL_PORTAL_ORIGIN = 'https://support.glimbra.example';
/** What the support portal calls this product. */
export const VASKEL_GLIMBRA_PRODUCT_ID = '6f0b5c1e-3a52-4d0e-9b7d-2c8f4e1a7d35';

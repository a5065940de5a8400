/**
 * The 256-bit AES key of project files, the same in every installation, so that users can exchange files. It isn't
 * secret: it only prevents accidental reading or editing. A new value makes older files unreadable.
 */
export const ENCRYPTION_KEY_HEX = '4cb6527fb2cc80872f4c9f794f424891a84e6e6f1e4d9931cb43ac3518f6a7ca';

/**
 * The AES key of project files, 256 bits. Every installation has the same one, so that files move between them: it
 * keeps their contents from being edited or read by chance, and is no secret. Another value makes all files of
 * earlier builds unreadable.
 */
export const ENCRYPTION_KEY_HEX = '4cb6527fb2cc80872f4c9f794f424891a84e6e6f1e4d9931cb43ac3518f6a7ca';

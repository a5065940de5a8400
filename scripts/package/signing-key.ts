// Installed applications accept only updates signed with this key.
import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** Reads the file that `GLIMBRA_UPDATE_SIGNING_KEY` names, or else a key that is created once for this checkout. */
export function readSigningKey(root: string): KeyObject {
  const given = process.env.GLIMBRA_UPDATE_SIGNING_KEY;
  const file = given || join(root, '.signing/update-key.pem');
  if (!given && !existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ed25519');
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 });
    console.log(`Created the key that signs updates: ${file}. Keep a copy: without it, installed applications`);
    console.log('can no longer be updated.');
  }
  return createPrivateKey(readFileSync(file));
}

/** The public key in the format of `release.json`. */
export function toUpdateKey(signingKey: KeyObject): string {
  const { x } = createPublicKey(signingKey).export({ format: 'jwk' });
  if (!x) throw new Error('The signing key is not an Ed25519 key.');
  return x;
}

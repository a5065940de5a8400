// Tells applications below the minimum version apart, by the name they give themselves.
import type { IncomingHttpHeaders } from 'node:http';
import type { VersionPolicy } from '../state/service-state';
import { Refusal } from './refusal';

/** Browsers have no version of the application, and are never too old. */
export function checkVersion({ minimumVersion }: VersionPolicy, headers: IncomingHttpHeaders): void {
  const version = /GlimbraDesktop\/(\S+)/.exec(headers['user-agent'] ?? '')?.[1];
  if (!minimumVersion || !version || compareVersions(version, minimumVersion) >= 0) return;
  const message = `This version of Glimbra is no longer supported. Please update to ${minimumVersion} or later.`;
  throw new Refusal(
    426,
    message,
    { error: message, code: 'desktop_update_required', minimumVersion, downloadPath: '/download' },
    { 'X-Glimbra-Desktop-Upgrade': 'required', 'X-Glimbra-Desktop-Minimum-Version': minimumVersion },
  );
}

/** A pre-release is older than the release of the same number. */
function compareVersions(a: string, b: string): number {
  const [numbersA, preReleaseA] = readVersion(a);
  const [numbersB, preReleaseB] = readVersion(b);
  for (let index = 0; index < 3; index++) {
    const difference = (numbersA[index] ?? 0) - (numbersB[index] ?? 0);
    if (difference !== 0) return difference;
  }
  if (preReleaseA === preReleaseB) return 0;
  if (!preReleaseA) return 1;
  if (!preReleaseB) return -1;
  return preReleaseA.localeCompare(preReleaseB, 'en', { numeric: true });
}

function readVersion(version: string): [number[], string] {
  const [release = '', ...rest] = (version.split('+')[0] ?? '').split('-');
  return [release.split('.').map(Number), rest.join('-')];
}

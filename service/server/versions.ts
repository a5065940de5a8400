// Refuses requests from versions of the application below the minimum. The user agent contains the version.
import type { IncomingHttpHeaders } from 'node:http';
import { requiresDesktopUpgrade } from '@/lib/desktop/compatibility';
import type { VersionPolicy } from '../state/service-state';
import { Refusal } from './refusal';

/** Browsers are never refused, because their user agent contains no version of the application. */
export function checkVersion({ minimumVersion }: VersionPolicy, headers: IncomingHttpHeaders): void {
  const version = /GlimbraDesktop\/(\S+)/.exec(headers['user-agent'] ?? '')?.[1];
  if (!minimumVersion || !version || !requiresDesktopUpgrade(version, minimumVersion)) return;
  const message = `This version of Glimbra is no longer supported. Please update to ${minimumVersion} or later.`;
  throw new Refusal(
    426,
    message,
    { error: message, code: 'desktop_update_required', minimumVersion, downloadPath: '/download' },
    { 'X-Glimbra-Desktop-Upgrade': 'required', 'X-Glimbra-Desktop-Minimum-Version': minimumVersion },
  );
}

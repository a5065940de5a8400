// The minimum version for paid features: the comparison of versions, the service's policy, and the response to versions
// below the minimum.
import { SERVICE_ORIGIN } from '@/config/deployment';
import { isRecord } from '@/lib/utils/records';

export interface DesktopCompatibilityPolicy {
  readonly schemaVersion: 1;
  /** Null when every version is accepted. */
  readonly minimumVersion: string | null;
}

/** Created locally, in the format of the service's responses. */
export type DesktopUpgradeRequiredResponse = Response;

/** Numbers can have any length, but the usual packages reject those that a double can't hold. Hence no package. */
interface ParsedVersion {
  readonly core: readonly [major: bigint, minor: bigint, patch: bigint];
  readonly prerelease: readonly string[];
}

const MAX_VERSION_LENGTH = 128;
const NUMBER = '(0|[1-9][0-9]*)';
const PRERELEASE_IDENTIFIER = '(?:0|[1-9][0-9]*|[0-9]*[A-Za-z-][0-9A-Za-z-]*)';
const BUILD_IDENTIFIER = '[0-9A-Za-z-]+';
const listOf = (identifier: string) => `${identifier}(?:\\.${identifier})*`;
const VERSION = new RegExp(
  `^${NUMBER}\\.${NUMBER}\\.${NUMBER}(?:-(${listOf(PRERELEASE_IDENTIFIER)}))?(?:\\+${listOf(BUILD_IDENTIFIER)})?$`,
);

export function parseVersion(value: unknown): ParsedVersion | null {
  if (typeof value !== 'string' || value.length > MAX_VERSION_LENGTH) return null;
  const [, major, minor, patch, prerelease] = VERSION.exec(value) ?? [];
  if (major === undefined || minor === undefined || patch === undefined) return null;
  return { core: [BigInt(major), BigInt(minor), BigInt(patch)], prerelease: prerelease?.split('.') ?? [] };
}

type Order = -1 | 0 | 1;

const compare = <Value extends bigint | number | string>(left: Value, right: Value): Order =>
  left < right ? -1 : left > right ? 1 : 0;

/** Compares by the precedence of Semantic Versioning. Null when either value isn't a version. */
export function compareDesktopVersions(left: unknown, right: unknown): Order | null {
  const a = parseVersion(left);
  const b = parseVersion(right);
  if (!a || !b) return null;
  return (
    compare(a.core[0], b.core[0]) ||
    compare(a.core[1], b.core[1]) ||
    compare(a.core[2], b.core[2]) ||
    comparePrereleases(a.prerelease, b.prerelease)
  );
}

function comparePrereleases(left: readonly string[], right: readonly string[]): Order {
  // A release comes after all its pre-releases.
  if (left.length === 0 || right.length === 0) return compare(right.length, left.length);
  for (const [index, identifier] of left.entries()) {
    const other = right[index];
    if (other === undefined) return 1;
    const order = compareIdentifiers(identifier, other);
    if (order !== 0) return order;
  }
  return compare(left.length, right.length);
}

const isNumeric = (identifier: string) => /^[0-9]+$/.test(identifier);

function compareIdentifiers(left: string, right: string): Order {
  const isLeftNumeric = isNumeric(left);
  if (isLeftNumeric !== isNumeric(right)) return isLeftNumeric ? -1 : 1;
  return isLeftNumeric ? compare(BigInt(left), BigInt(right)) : compare(left, right);
}

/** An invalid version counts as too old. */
export const requiresDesktopUpgrade = (version: string, minimum: string | null): boolean =>
  minimum !== null && (compareDesktopVersions(version, minimum) ?? -1) < 0;

export function parseDesktopCompatibilityPolicy(value: unknown): DesktopCompatibilityPolicy {
  if (isRecord(value) && value.schemaVersion === 1) {
    const { minimumVersion } = value;
    if (minimumVersion === null) return { schemaVersion: 1, minimumVersion };
    if (typeof minimumVersion === 'string' && parseVersion(minimumVersion)) return { schemaVersion: 1, minimumVersion };
  }
  throw new Error('invalid_desktop_compatibility_policy');
}

const DOWNLOAD_PATH = '/download';

export function desktopUpgradeResponse(minimumVersion: string): DesktopUpgradeRequiredResponse {
  const message =
    `Update Glimbra Desktop to ${minimumVersion} or later to use AI generation and purchases. ` +
    `Download at ${SERVICE_ORIGIN}${DOWNLOAD_PATH}. Local editing and export remain available.`;
  // Some callers show only `error`, so it has to say what to do.
  const body = {
    error: message,
    code: 'desktop_update_required',
    message,
    minimumVersion,
    downloadPath: DOWNLOAD_PATH,
  };
  return new Response(JSON.stringify(body), {
    status: 426,
    headers: {
      'Content-Type': 'application/json',
      'Cache-Control': 'private, no-store',
      Vary: 'User-Agent, X-Glimbra-Desktop-Device-Id',
      'X-Glimbra-Desktop-Upgrade': 'required',
      'X-Glimbra-Desktop-Minimum-Version': minimumVersion,
    },
  });
}

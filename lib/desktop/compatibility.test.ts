/*
 * Checks the version rules and what is built on them: parsing, precedence, the decision to require
 * an upgrade, the policy and the 426 response. The comparison is tested through one ascending
 * list, and the limits of parsing through pairs of values just inside and just outside them.
 */
import { describe, expect, it } from 'vitest';
import {
  compareDesktopVersions,
  desktopUpgradeResponse,
  parseDesktopCompatibilityPolicy,
  parseVersion,
  requiresDesktopUpgrade,
} from './compatibility';

describe('versions', () => {
  it('are ordered by precedence', () => {
    // As doubles, the numbers ending in 98 and 99 would be equal; only a comparison with bigint
    // keeps them apart.
    const ordered = [
      '1.0.0-alpha',
      '1.0.0-alpha.1',
      '1.0.0-alpha.beta',
      '1.0.0-beta',
      '1.0.0-beta.2',
      '1.0.0-beta.11',
      '1.0.0-beta.99999999999999999998',
      '1.0.0-beta.99999999999999999999',
      '1.0.0-rc.1',
      '1.0.0',
      '9.9.9',
      '10.0.0',
      '99999999999999999998.0.0',
      '99999999999999999999.0.0',
    ];
    for (const [index, version] of ordered.entries()) {
      // Compares each version with the whole list, itself included, so both directions and
      // equality are covered.
      expect(ordered.map((otherVersion) => compareDesktopVersions(version, otherVersion))).toEqual(
        ordered.map((_, otherIndex) => Math.sign(index - otherIndex)),
      );
    }
    // Build metadata after the plus sign doesn't count.
    expect(compareDesktopVersions('1.2.3+7', '1.2.3')).toBe(0);
  });

  // The long value has 6 + 123 = 129 characters, one above the maximum; the next test accepts 128.
  it.each([
    '01.2.3',
    '1.2',
    'v1.2.3',
    '1.2.3-01',
    ' 1.2.3',
    '1.2.3\n',
    '1.2.3-',
    '1.2.3-a..b',
    `1.2.3-${'a'.repeat(123)}`,
    1,
  ])('cannot be %j', (value) => {
    expect(parseVersion(value)).toBeNull();
    expect(compareDesktopVersions(value, '1.0.0')).toBeNull();
  });

  it.each(['1.2.3-0', '1.2.3-0a', '1.2.3--.-+001', `1.2.3-${'a'.repeat(122)}`])('can be %j', (value) => {
    expect(parseVersion(value)).not.toBeNull();
  });

  it('are too old below the minimum, or when they are invalid', () => {
    expect(requiresDesktopUpgrade('1.0.0-beta.1', '1.0.0')).toBe(true);
    expect(requiresDesktopUpgrade('1.0.0', '1.0.0')).toBe(false);
    // An invalid version has no order, which counts as -1, so even the lowest minimum rejects it.
    expect(requiresDesktopUpgrade('today', '0.0.0')).toBe(true);
    expect(requiresDesktopUpgrade('today', null)).toBe(false);
  });
});

it('accepts only a complete policy', () => {
  const policy = { schemaVersion: 1, minimumVersion: null };
  // Unknown fields are accepted but dropped from the result.
  expect(parseDesktopCompatibilityPolicy({ ...policy, note: 'x' })).toEqual(policy);
  // A missing minimum isn't the same as null: the first value fails because of it.
  const bad = [{ schemaVersion: 1 }, { ...policy, schemaVersion: '1' }, { ...policy, schemaVersion: 2 }, null, []];
  for (const value of [...bad, { ...policy, minimumVersion: 'v1' }]) {
    expect(() => parseDesktopCompatibilityPolicy(value)).toThrow('invalid_desktop_compatibility_policy');
  }
});

it('responds to outdated versions like the service', async () => {
  const response = desktopUpgradeResponse('2.0.0');
  expect(response.status).toBe(426);
  expect(response.headers.get('x-glimbra-desktop-minimum-version')).toBe('2.0.0');
  const message =
    'Update Glimbra Desktop to 2.0.0 or later to use AI generation and purchases. ' +
    'Download at https://glimbra.example/download. Local editing and export remain available.';
  // Compares the raw text, so the order of the keys matters too.
  expect(await response.text()).toBe(
    JSON.stringify({
      error: message,
      code: 'desktop_update_required',
      message,
      minimumVersion: '2.0.0',
      downloadPath: '/download',
    }),
  );
});

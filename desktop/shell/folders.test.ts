import { expect, test } from 'vitest';
import { findEngineFolder, findFolders } from './folders';

const HOME = '/home/me';

test.each([
  ['linux', { HOME }, '/home/me/.local/share/Glimbra', '/home/me/.local/share/Glimbra/logs'],
  ['linux', { HOME, XDG_DATA_HOME: '/data' }, '/data/Glimbra', '/data/Glimbra/logs'],
  ['darwin', { HOME }, '/home/me/Library/Application Support/Glimbra', '/home/me/Library/Logs/Glimbra'],
  ['win32', { APPDATA: 'C:\\Me\\Roaming' }, 'C:\\Me\\Roaming\\Glimbra', 'C:\\Me\\Roaming\\Glimbra\\logs'],
  ['darwin', { HOME, GLIMBRA_DESKTOP_USER_DATA: '/test' }, '/test', '/test/logs'],
] as const)('on %s with %o, data is in %s', (platform, env, userData, logs) => {
  expect(findFolders({ name: 'Glimbra', platform, env })).toEqual({ userData, logs });
});

test("a browser that can't access the data folder gets a folder that it can access", () => {
  expect(findEngineFolder('/home/me/.data', '/usr/bin/chromium', HOME)).toBe('/home/me/.data/engine');
  expect(findEngineFolder('/home/me/.data', '/snap/bin/chromium', HOME)).toBe(
    '/home/me/snap/chromium/common/engine-home-me-.data',
  );
});

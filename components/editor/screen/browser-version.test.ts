import { expect, test } from 'vitest';
import { isOutdated, readBrowserVersion } from './browser-version';

const ENGINE = 'Mozilla/5.0 AppleWebKit/537.36 (KHTML, like Gecko)';

test.each([
  [`${ENGINE} Chrome/98.0.1 Safari/537.36 Edg/99.0`, 'edge', 99, false],
  [`${ENGINE} Chrome/98.0.1 Safari/537.36`, 'chrome', 98, true],
  [`${ENGINE} Chromium/99.0`, 'chrome', 99, false],
  ['Mozilla/5.0 Gecko/20100101 Firefox/95.0', 'firefox', 95, true],
  [`${ENGINE} Version/15.6 Safari/605.1.15`, 'safari', 15, true],
  [`${ENGINE} Safari/605.1.15 Version/15.6`, 'other', 0, false],
  ['', 'other', 0, false],
])('detects the browser, and whether it is outdated, from "%s"', (userAgent, name, version, outdated) => {
  const browser = readBrowserVersion(userAgent);
  expect([browser, isOutdated(browser)]).toEqual([{ name, version }, outdated]);
});

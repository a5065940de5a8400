import { mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RotatingDesktopLogger } from './rotating-logger';
import { unpatchedConsole } from './unpatched-console';

const context = {
  sessionId: 's-1',
  appVersion: '1.0.0',
  buildNumber: null,
  isPackaged: true,
  platform: 'linux',
  arch: 'x64',
  remoteApiOrigin: 'https://glimbra.example',
};

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'glimbra-log-'));
});
afterEach(() => {
  rmSync(folder, { recursive: true, force: true });
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const read = (name = 'glimbra-desktop.log') => readFileSync(join(folder, name), 'utf8');
const records = (name?: string) =>
  read(name)
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line));

test('writes one JSON record per line, with keys in a fixed order', () => {
  const logger = new RotatingDesktopLogger(join(folder, 'new/logs'), context);
  logger.write('warn', 'main', 'two\nlines', { n: 1 }, 'Bearer abc');
  const line = read('new/logs/glimbra-desktop.log');
  const { timestamp, ...rest } = JSON.parse(line);
  expect(timestamp).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);
  const expected = {
    level: 'warn',
    scope: 'main',
    pid: process.pid,
    ...context,
    message: 'two\nlines { n: 1 } Bearer [REDACTED]',
  };
  expect(JSON.stringify(rest)).toBe(JSON.stringify(expected));
  expect(line.indexOf('\n')).toBe(line.length - 1);
});

test('truncates long texts', () => {
  const logger = new RotatingDesktopLogger(folder, context);
  logger.write('info', 'main', 'x'.repeat(40_000));
  logger.write('info', 'main', 'x'.repeat(32_000));
  const details = Object.fromEntries(Array.from({ length: 60 }, (_, index) => [`${index}-${'k'.repeat(90)}`, index]));
  logger.writeDiagnostic('info', 'main', 'e'.repeat(200), {
    text: `password=p ${'y'.repeat(3000)}`,
    none: null,
    ...details,
  });
  const [long, exact, diagnostic] = records();
  expect(long.message).toBe(`${'x'.repeat(32_000)}...[truncated]`);
  expect(exact.message).toBe('x'.repeat(32_000));
  expect(Object.keys(diagnostic).slice(-3)).toEqual(['event', 'details', 'message']);
  expect([diagnostic.event, diagnostic.message]).toEqual(['e'.repeat(120), 'e'.repeat(120)]);
  const keys = Object.keys(diagnostic.details);
  expect([keys.length, keys[2]?.length]).toEqual([50, 80]);
  expect(diagnostic.details.none).toBeNull();
  expect(diagnostic.details.text).toHaveLength(2000);
  expect(diagnostic.details.text).toMatch(/^password=\[REDACTED\] y/);
});

const MIB = 1024 * 1024;
test.each([
  ['1000', undefined, 262_144, 5],
  ['abc', undefined, 5 * MIB, 5],
  ['-4', '0', 5 * MIB, 5],
  ['99999999', '10', 20 * MIB, 2],
  [String(8 * MIB), '10', 8 * MIB, 6],
  [String(5 * MIB), '99', 5 * MIB, 10],
  [undefined, '1', 5 * MIB, 2],
])('with size %s and count %s configured, limits files to %i bytes and keeps %i', (size, count, maxBytes, files) => {
  vi.stubEnv('GLIMBRA_DESKTOP_LOG_MAX_BYTES', size);
  vi.stubEnv('GLIMBRA_DESKTOP_LOG_MAX_FILES', count);
  for (let index = 1; index <= 12; index++) writeFileSync(join(folder, `glimbra-desktop.${index}.log`), '');
  const live = join(folder, 'glimbra-desktop.log');
  writeFileSync(live, '');
  truncateSync(live, maxBytes - 400);
  const logger = new RotatingDesktopLogger(folder, context);
  expect(readdirSync(folder)).toHaveLength(files);
  // The first record still fits, the second doesn't.
  logger.write('info', 'main', 'first');
  expect(read('glimbra-desktop.1.log')).toBe('');
  logger.write('info', 'main', 'x'.repeat(150));
  expect(read('glimbra-desktop.1.log')).toContain('first');
  expect(readdirSync(folder)).toHaveLength(files);
});

test('deletes the oldest file, and writes an oversized record to a file of its own', () => {
  vi.stubEnv('GLIMBRA_DESKTOP_LOG_MAX_BYTES', '1');
  vi.stubEnv('GLIMBRA_DESKTOP_LOG_MAX_FILES', '3');
  const logger = new RotatingDesktopLogger(folder, context);
  const details = Object.fromEntries(Array.from({ length: 50 }, (_, index) => [index, '字'.repeat(2000)]));
  for (const event of ['a', 'b', 'c', 'd']) logger.writeDiagnostic('info', 'main', event, details);
  expect(readdirSync(folder)).toHaveLength(3);
  const events = ['glimbra-desktop.2.log', 'glimbra-desktop.1.log', 'glimbra-desktop.log'].map((name) =>
    records(name).map((record) => record.event),
  );
  expect(events).toEqual([['b'], ['c'], ['d']]);
});

test('continues after the folder or the file was deleted', () => {
  vi.stubEnv('GLIMBRA_DESKTOP_LOG_MAX_BYTES', '1');
  const logger = new RotatingDesktopLogger(folder, context);
  logger.write('info', 'main', 'first');
  rmSync(folder, { recursive: true });
  for (let part = 0; part < 20; part++) logger.write('info', 'main', 'x'.repeat(32_000));
  rmSync(join(folder, 'glimbra-desktop.log'));
  for (let part = 0; part < 20; part++) logger.write('info', 'main', 'y'.repeat(32_000));
  logger.write('info', 'main', 'last');
  expect(records().at(-1).message).toBe('last');
});

test('a log that cannot be written loses records, but never throws', () => {
  const report = vi.spyOn(unpatchedConsole, 'error').mockReturnValue();
  const blocked = join(folder, 'file');
  writeFileSync(blocked, '');
  const logger = new RotatingDesktopLogger(join(blocked, 'logs'), context);
  logger.write('info', 'main', 'lost');
  logger.write('info', 'main', {
    get [Symbol.toStringTag](): string {
      throw new Error('hostile');
    },
  });
  expect(report).toHaveBeenCalledTimes(3);
  expect(report).toHaveBeenCalledWith('[DesktopLogger] Failed to write log entry:', expect.any(Error));
});

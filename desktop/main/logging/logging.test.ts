import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BuiltModules, buildModules } from '../testing/run-script';

// Runs in a separate process because it patches the console and crashes.
const SCRIPT = `
import { EventEmitter } from 'node:events';
import { initDesktopFileLogging, logDesktop, registerDesktopWindowLogging } from './index.js';

const emitter = (more) => Object.assign(new EventEmitter(), more);
const app = emitter({ folder: (name) => import.meta.dirname + '/' + name, isPackaged: true, platform: 'linux' });
logDesktop('info', 'main', 'too early');
const path = initDesktopFileLogging(app);
if (initDesktopFileLogging(app) !== path) throw new Error('another path');
console.warn('printed', { password: 'x' });
console.log('not mirrored');

const window = emitter({ page: emitter({ id: 7 }) });
registerDesktopWindowLogging(window);
window.page.emit('console', { level: 'info', message: 'chatter', line: 1, source: 'a.js' });
window.page.emit('console', { level: 'error', message: 'broken', line: 12, source: 'a.js' });
window.page.emit('load-failed', { description: 'net::ERR_FAILED', url: 'https://x.test/?token=t' });
window.page.emit('process-gone', { reason: 'crashed', exitCode: 5 });
window.emit('unresponsive');
window.emit('responsive');
app.emit('helper-gone', { type: 'GPU', reason: 'killed', exitCode: 9 });
process.emitWarning('careful');
Promise.reject('nobody cares');
setTimeout(() => { throw new Error('the end'); }, 20);
`;

let modules: BuiltModules;
beforeAll(async () => {
  modules = await buildModules({ index: 'logging/index.ts' });
});
afterAll(() => modules.dispose());

test('logs console output, failures of the process, and errors of its windows', async () => {
  const run = await modules.run(SCRIPT, { GLIMBRA_API_BASE_URL: 'nonsense' });
  expect(run.status).toBe(1);
  expect(run.stdout).toBe('not mirrored\n');
  expect(run.stderr).toMatch(/printed \{ password: 'x' \}.*careful.*nobody cares.*the end/s);

  const lines = readFileSync(join(modules.folder, 'logs/glimbra-desktop.log'), 'utf8').trimEnd().split('\n');
  const [started, ...others] = lines.map((line) => JSON.parse(line));
  const { sessionId, appVersion, buildNumber, isPackaged, platform, arch, remoteApiOrigin } = started;
  expect(started).toMatchObject({ level: 'info', scope: 'main.lifecycle', event: 'desktop_started' });
  expect(JSON.stringify(started.details)).toBe(
    JSON.stringify({ sessionId, appVersion, buildNumber, isPackaged, platform, arch, remoteApiOrigin }),
  );
  expect([remoteApiOrigin, isPackaged, platform]).toEqual(['invalid', true, 'linux']);
  expect(
    others.map(({ level, scope, message }) => [level, scope, message.split('\n')[0].replace(/node:\d+/, 'node')]),
  ).toEqual([
    ['warn', 'main', "printed { password: '[REDACTED]' }"],
    ['error', 'renderer.7', "broken { sourceId: 'a.js', lineNumber: 12 }"],
    [
      'error',
      'renderer.7.load',
      "{ errorCode: null, errorDescription: 'net::ERR_FAILED', validatedUrl: 'https://x.test/?token=[REDACTED] isMainFrame: true }",
    ],
    ['error', 'renderer.7.processGone', "{ reason: 'crashed', exitCode: 5 }"],
    ['warn', 'renderer.7.unresponsive', 'Renderer window became unresponsive'],
    ['info', 'renderer.7.responsive', 'Renderer window recovered'],
    ['error', 'electron.childProcessGone', "{ type: 'GPU', reason: 'killed', exitCode: 9 }"],
    // Node prints a warning through the console.
    ['error', 'main', '(node) Warning: careful'],
    ['warn', 'main.processWarning', 'Warning: careful'],
    ['error', 'main.unhandledRejection', 'nobody cares'],
    ['error', 'main.uncaughtException', 'uncaughtException Error: the end'],
  ]);
});

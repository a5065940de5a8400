import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { watchPower } from './power';
import { connectAs, startBus, type TestBus } from './testing/bus';

let testBus: TestBus;

beforeAll(async () => {
  testBus = await startBus();
  process.env.DBUS_SYSTEM_BUS_ADDRESS = testBus.address;
});

afterAll(() => testBus.close());

const newListeners = () => ({ onResume: vi.fn(), onSessionEnd: vi.fn() });

test('reports waking up and shutting down, but not going to sleep', async () => {
  const login = await connectAs('system', 'org.freedesktop.login1');
  const stranger = await connectAs('system', 'example.stranger');
  const emit = (bus: typeof login, member: string, isStarting: boolean) =>
    bus.emit('/org/freedesktop/login1', 'org.freedesktop.login1.Manager', member, 'b', [isStarting]);
  const listeners = newListeners();
  const stop = watchPower(listeners);
  await vi.waitFor(() => {
    emit(login, 'PrepareForShutdown', true); // repeated until the listener is registered
    expect(listeners.onSessionEnd).toHaveBeenCalled();
  }, 10_000);
  emit(stranger, 'PrepareForSleep', false);
  emit(login, 'PrepareForSleep', true);
  emit(login, 'PrepareForSleep', false);
  await vi.waitFor(() => expect(listeners.onResume).toHaveBeenCalled(), 10_000);
  expect(listeners.onResume).toHaveBeenCalledOnce();

  stop();
  emit(login, 'PrepareForSleep', false);
  await login.ownerOf('org.freedesktop.login1');
  expect(listeners.onResume).toHaveBeenCalledOnce();
  login.close();
  stranger.close();
});

test('on other systems, a jump in the system clock counts as waking up', () => {
  vi.useFakeTimers();
  const listeners = newListeners();
  const stop = watchPower(listeners, 'darwin');
  vi.advanceTimersByTime(60_000);
  expect(listeners.onResume).not.toHaveBeenCalled();
  vi.setSystemTime(Date.now() + 3_600_000);
  vi.advanceTimersByTime(60_000);
  expect(listeners.onResume).toHaveBeenCalledOnce();
  stop();
  vi.useRealTimers();
});

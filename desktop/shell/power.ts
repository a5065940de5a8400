// Reports when the system wakes up, and when the session is about to end.
import type { Bus } from './dbus';
import type { Unsubscribe } from './types';

export interface PowerListeners {
  readonly onResume: () => void;
  /** The user logs off or the system shuts down (Linux). */
  readonly onSessionEnd: () => void;
}

const LOGIN = {
  sender: 'org.freedesktop.login1',
  path: '/org/freedesktop/login1',
  interface: 'org.freedesktop.login1.Manager',
};

const TICK_MS = 5000;
/** Longer than our own work ever delays a timer. */
const MIN_SLEEP_MS = 30_000;

async function watchLogin(bus: Bus, { onResume, onSessionEnd }: PowerListeners): Promise<void> {
  await bus.listen({ ...LOGIN, member: 'PrepareForSleep' }, ([isStarting]) => {
    if (isStarting === false) onResume();
  });
  await bus.listen({ ...LOGIN, member: 'PrepareForShutdown' }, ([isStarting]) => {
    if (isStarting === true) onSessionEnd();
  });
}

/** For systems that notify only native programs. While a computer sleeps, its timers pause, but its clock goes on. */
function watchClock({ onResume }: PowerListeners): Unsubscribe {
  let last = Date.now();
  const timer = setInterval(() => {
    const sleptFor = Date.now() - last - TICK_MS;
    last = Date.now();
    if (sleptFor > MIN_SLEEP_MS) onResume();
  }, TICK_MS);
  timer.unref();
  return () => clearInterval(timer);
}

export function watchPower(listeners: PowerListeners, platform: NodeJS.Platform = process.platform): Unsubscribe {
  if (platform !== 'linux') return watchClock(listeners);
  let isWatching = true;
  let bus: Bus | null = null;
  import('./dbus')
    .then(({ Bus }) => Bus.connect('system'))
    .then(async (connected) => {
      bus = connected;
      if (!isWatching) bus?.close();
      else if (bus) await watchLogin(bus, listeners);
    })
    .catch(() => {}); // the application also works without these events
  return () => {
    isWatching = false;
    bus?.close();
  };
}

// A private D-Bus for tests. It starts no services, so the user's desktop isn't affected.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Bus } from '../dbus';
import { endProcess } from '../running-process';

const CONFIGURATION = `<!DOCTYPE busconfig PUBLIC "-//freedesktop//DTD D-Bus Bus Configuration 1.0//EN"
  "http://www.freedesktop.org/standards/dbus/1.0/busconfig.dtd">
<busconfig>
  <listen>unix:tmpdir=/tmp</listen>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>`;

export interface TestBus {
  readonly address: string;
  close(): Promise<void>;
}

export async function startBus(): Promise<TestBus> {
  const folder = mkdtempSync(join(tmpdir(), 'glimbra-bus-'));
  const file = join(folder, 'bus.conf');
  writeFileSync(file, CONFIGURATION);
  const daemon = spawn('dbus-daemon', [`--config-file=${file}`, '--nofork', '--print-address=1'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [address] = await once(daemon.stdout, 'data');
  return {
    address: String(address).trim(),
    async close() {
      await endProcess(daemon);
      rmSync(folder, { recursive: true });
    },
  };
}

/** Connects under a well-known name, as the desktop's services do. */
export async function connectAs(which: 'session' | 'system', name: string): Promise<Bus> {
  const bus = await Bus.connect(which);
  if (!bus) throw new Error('The test has no bus.');
  await bus.call({
    destination: 'org.freedesktop.DBus',
    path: '/org/freedesktop/DBus',
    interface: 'org.freedesktop.DBus',
    member: 'RequestName',
    signature: 'su',
    body: [name, 0],
  });
  return bus;
}

// The speed of the bridge between pages and host: small calls, and messages of 100 MB. Copying 100 MB within the page
// is timed for comparison because it shows how busy the machine is.
import { startTestShell } from '@/desktop/shell/testing/test-shell';

/**
 * Times calls between a page and its host in a test shell. The script in `PAGE` calls the three
 * handlers through `transport.call` and hands its table of times to `report`, which `run` receives
 * through `nextReport`. The figures are medians of repeated calls, except for the longest pause:
 * for that one the page keeps posting messages to itself and takes the longest gap between two
 * arrivals. One `echo` is awaited before the table, so the first call's extra cost stays out of
 * the figures.
 */
const PAGE = `<script type="module">
  const time = async (run) => {
    const start = performance.now();
    await run();
    return performance.now() - start;
  };
  const median = (times) => times.sort((a, b) => a - b)[times.length >> 1];
  const repeat = async (count, run) => {
    const times = [];
    for (let i = 0; i < count; i++) times.push(await time(run));
    return median(times);
  };
  /** How long the page stands still at most while this runs. */
  const longestPause = async (run) => {
    let last = performance.now();
    let longest = 0;
    let isOver = false;
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
      if (!isOver) port2.postMessage(0);
    };
    port2.postMessage(0);
    await run();
    isOver = true;
    return longest;
  };
  const bytes = new Uint8Array(100_000_000).fill(1);
  const files = Array.from({ length: 379 }, (_, i) => ({ path: i + '.png', data: new Uint8Array(20_480).fill(1) }));
  await transport.call('echo');
  report({
    'small call': await repeat(2000, () => transport.call('echo')),
    '379 files of 20 KB': await repeat(5, () => transport.call('take', files)),
    '100 MB to the host': await repeat(5, () => transport.call('take', bytes)),
    'longest pause meanwhile': await longestPause(() => transport.call('take', bytes)),
    '100 MB to the page': await repeat(5, () => transport.call('give')),
    'copy of 100 MB in the page': await repeat(5, () => { bytes.slice(); }),
  });
</script>`;

export async function run() {
  const { shell, open, addPage, nextReport, close } = await startTestShell();
  const bytes = new Uint8Array(100_000_000).fill(1);
  shell.messaging.handle('echo', (_, message) => message);
  // Returns nothing, so the time of a `take` call is almost entirely that of carrying its argument
  // to the host.
  shell.messaging.handle('take', () => {});
  shell.messaging.handle('give', () => bytes);
  // Asked for before the page opens, so that the report cannot come while nothing waits for it.
  const reported = nextReport();
  open(addPage(PAGE));
  const times = (await reported) as Record<string, number>;
  for (const [name, time] of Object.entries(times)) console.log(`${name.padEnd(28)} ${time.toFixed(2).padStart(9)} ms`);
  await close();
}

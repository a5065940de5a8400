// Draws SVGs small, in a process of its own: one that never ends, or wants all memory, takes nobody with it.
import sharp from 'sharp';

const SIDE = 96;
const MAX_WORK_MS = 8000;
const MAX_MEMORY = 700 * 1024 * 1024;
const LOOK_EVERY_MS = 50;

sharp.cache(false);
sharp.concurrency(1);

/** A drawing that is under way can't be stopped in any other way. */
const end = () => process.kill(process.pid, 'SIGKILL');

process.on('disconnect', end);
process.on('message', async (drawing) => {
  const start = process.cpuUsage();
  const watch = setInterval(() => {
    const { user, system } = process.cpuUsage(start);
    if ((user + system) / 1000 > MAX_WORK_MS || process.memoryUsage.rss() > MAX_MEMORY) end();
  }, LOOK_EVERY_MS);
  const answer = await sharp(drawing, { limitInputPixels: false })
    .resize(SIDE, SIDE, { fit: 'inside' })
    .raw()
    .toBuffer()
    .then(
      () => 'drawn',
      (error) => String(error),
    );
  clearInterval(watch);
  process.send(answer);
});

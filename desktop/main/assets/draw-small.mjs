// Draws SVGs and huge photos small, in a process of its own: one that never ends, or wants all memory, takes nobody with it.
import sharp from 'sharp';

/** Filters grow with the picture: much smaller, costly ones would look cheap. Much larger, all is drawn several times. */
const SIDE = 256;
/** Photos end by themselves, but all their pixels lie in the memory at once. */
const LIMITS = {
  drawing: { workMs: 8000, memory: 700 * 1024 * 1024 },
  photo: { workMs: Number.POSITIVE_INFINITY, memory: 1500 * 1024 * 1024 },
};
const LOOK_EVERY_MS = 50;

sharp.cache(false);
sharp.concurrency(1);

/** A drawing that is under way can't be stopped in any other way. */
const end = () => process.kill(process.pid, 'SIGKILL');

process.on('disconnect', end);
/** Gets the bytes of a drawing, or the path of a photo. Answers a WebP file, or the text of an error. */
process.on('message', async (source) => {
  const limits = typeof source === 'string' ? LIMITS.photo : LIMITS.drawing;
  const start = process.cpuUsage();
  const watch = setInterval(() => {
    const { user, system } = process.cpuUsage(start);
    if ((user + system) / 1000 > limits.workMs || process.memoryUsage.rss() > limits.memory) end();
  }, LOOK_EVERY_MS);
  const answer = await sharp(source, { limitInputPixels: false })
    .autoOrient()
    .resize(SIDE, SIDE, { fit: 'inside' })
    .webp({ quality: 90, effort: 0 })
    .toBuffer()
    .catch(String);
  clearInterval(watch);
  process.send(answer);
});

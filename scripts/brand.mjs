// Creates the application's own icons and the grain texture from the logo. Run it after changing the logo:
//   node scripts/brand.mjs
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import sharp from 'sharp';
import { root } from './setup/root.mjs';

const logo = await readFile(`${root}/components/ui/logo.svg`, 'utf8');
const part = (id) => new RegExp(`<g id="${id}".*?</g>`, 's').exec(logo)[0];
const mark = part('mark');

const draw = (viewBox, content) =>
  Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}" width="1024" height="1024">${content}</svg>`,
  );
/** For sizes up to 64 px: without construction lines, and with the letter as large as the tile allows. */
const small = draw(
  '64 64 896 896',
  logo
    .replace(/<\/?svg.*?>|<title.*title>/g, '')
    .replace(part('lines'), '')
    .replace(mark, `<g transform="translate(-102 -102) scale(1.2)">${mark}</g>`),
);
/** Black on a transparent background, for the system to tint. */
const template = draw('192 192 640 640', mark.replaceAll(/fill="#\w+"/g, 'fill="#000"'));

const png = (svg, size) => sharp(svg).resize(size).png({ compressionLevel: 9 }).toBuffer();

/** Packs PNG images into an ICO file. */
function ico(images) {
  const head = Buffer.alloc(6 + 16 * images.length);
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(images.length, 4);
  let offset = head.length;
  images.forEach(({ size, data }, index) => {
    const entry = 6 + 16 * index;
    head.writeUInt8(size, entry);
    head.writeUInt8(size, entry + 1);
    head.writeUInt16LE(1, entry + 4);
    head.writeUInt16LE(32, entry + 6);
    head.writeUInt32LE(data.length, entry + 8);
    head.writeUInt32LE(offset, entry + 12);
    offset += data.length;
  });
  return Buffer.concat([head, ...images.map((image) => image.data)]);
}

/** Uniform noise around middle grey, identical in each run. */
function grain(size) {
  let seed = 7;
  const pixels = Uint8Array.from({ length: size * size }, () => {
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
    return 64 + (seed >>> 25);
  });
  return sharp(pixels, { raw: { width: size, height: size, channels: 1 } })
    .png({ palette: true, colours: 16 })
    .toBuffer();
}

const large = Buffer.from(logo.replace('viewBox', 'width="1024" height="1024" viewBox'));
await mkdir(`${root}/public`, { recursive: true });
await mkdir(`${root}/desktop/main/assets`, { recursive: true });
const files = {
  'public/logo.png': png(large, 512),
  'public/favicon-32.png': png(small, 32),
  'public/favicon-180.png': png(large, 180),
  'public/favicon.ico': Promise.all([16, 32, 48].map(async (size) => ({ size, data: await png(small, size) }))).then(
    ico,
  ),
  'desktop/main/assets/app-icon.png': png(large, 1024),
  'desktop/main/assets/tray-icon.png': png(small, 64),
  'desktop/main/assets/tray-template.png': png(template, 72),
  'app/grain.png': grain(128),
};
for (const size of [256, 512]) {
  files[`public/logo-${size}.png`] = png(large, size);
  files[`public/logo-${size}.webp`] = sharp(large).resize(size).webp({ quality: 92 }).toBuffer();
  files[`public/logo-${size}.avif`] = sharp(large).resize(size).avif({ quality: 75 }).toBuffer();
}
for (const [path, data] of Object.entries(files)) await writeFile(`${root}/${path}`, await data);

export { dither, getFileColors, measureDither } from './dither';
export { getFreeAddress } from './memory';
export { choosePalette, getPaletteError } from './palette';
export { place } from './place';
export { writeOpaqueRows, writeRgbaRows } from './png-rows';
export { measureResize, resize } from './resize';
export { measureSharpen, sharpen } from './sharpen';

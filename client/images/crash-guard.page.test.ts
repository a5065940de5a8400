import { afterEach, expect, test, vi } from 'vitest';
import { drawInFrame } from '@/lib/utils/image/draw-in-frame';
import { enableCrashGuard } from './crash-guard';
import { createDesktopImageObjectUrl } from './desktop-images';

const createSvg = (color: string) =>
  new Blob([`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path fill="${color}" d="M0 0h1v1z"/></svg>`]);
const notes = () => Object.keys(localStorage).filter((key) => key.startsWith('glimbra:drawing:'));

afterEach(() => localStorage.clear());

test('an SVG that has crashed a page stays hidden until the user asks for it again', async () => {
  const [bad, good] = [createSvg('red'), createSvg('green')];
  enableCrashGuard();
  const write = vi.spyOn(Storage.prototype, 'setItem');
  await drawInFrame(bad, [64]);
  const [[note] = ['']] = write.mock.calls;
  expect(notes()).toEqual([]);

  localStorage.setItem(note, ''); // as if the page had crashed while drawing
  enableCrashGuard();
  const show = (file: Blob) => createDesktopImageObjectUrl(URL.createObjectURL(file));
  await expect(show(bad)).rejects.toThrow('crashed a page');
  expect(await show(good)).toMatch(/^blob:/);
  await drawInFrame(bad, [64]);
  expect(await show(bad)).toMatch(/^blob:/);
  expect(notes()).toEqual([]);
});

/*
 * Draws a picture for a prompt without calling a model. A hash of prompt, model and number sets
 * the two hues and the angle, while the prompt alone picks the icon, so a repeated subject gives
 * the same picture. The composed SVG is rasterised to PNG unless the model is one that draws
 * vectors.
 */
import { isRecraftSvgModel } from '@/lib/ai/svg-models';
import { hslToHex } from '@/lib/utils/color';
import { findIcon, hashText } from './icons';
import { drawSvg, type ImageFile } from './image-file';

export interface GenerationSubject {
  readonly prompt: string;
  readonly model: string;
  readonly number: number;
}

/** A white icon on a gradient. Models that draw vectors return it as SVG. */
export async function drawGeneration(subject: GenerationSubject, side = 1024): Promise<ImageFile> {
  const svg = composeGeneration(subject, side);
  if (!isRecraftSvgModel(subject.model)) return drawSvg(svg);
  return { bytes: Buffer.from(svg), mimeType: 'image/svg+xml', width: side, height: side };
}

function composeGeneration({ prompt, model, number }: GenerationSubject, side: number): string {
  const hash = hashText(`${prompt}\n${model}\n${number}`);
  const hue = hash % 360;
  // Lies 40 to 119 degrees past the first hue, so the gradient's ends differ. Hue 300 with a
  // remainder of 70 gives 410, which wraps to 50.
  const secondHue = (hue + 40 + ((hash >>> 9) % 80)) % 360;
  const angle = (hash >>> 16) % 90;
  const icon = findIcon(prompt).replaceAll('currentColor', '#fff');
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 24 24">
<defs><linearGradient id="ground" x2="1" y2="0" gradientTransform="rotate(${angle})"><stop stop-color="${hslToHex({ hue, saturation: 75, lightness: 55 })}"/><stop offset="1" stop-color="${hslToHex({ hue: secondHue, saturation: 80, lightness: 38 })}"/></linearGradient></defs>
<rect width="24" height="24" fill="url(#ground)"/>
<g transform="translate(5.4 5.4) scale(.55)">${icon}</g>
</svg>`;
}

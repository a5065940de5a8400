/*
 * Builds the extra Android launcher files of one preset. Round icons reuse content that the pack
 * already has, whereas the three layers are rendered anew from the source image. Two XML files
 * then tie the layers together by their drawable names.
 */
import { androidLegacyIconSpecs } from '../preset-support/resources';
import type { IconFormat } from '../processing-options';
import { renderLayers } from './layers';
import { getPackIcons } from './pack-icons';
import { createTextFile } from './text-file';
import type { SideFile, SideFilesRequest } from './types';

/** Launchers crop and move the layers, so they are larger than any icon on the screen. */
export const ADAPTIVE_LAYER_SIZE = 432;

/**
 * Serves both the square and the round launcher icon. Drawable names have no extension, so the
 * same text fits png and webp layers, but they must match the layer file names below.
 */
const ADAPTIVE_ICON_XML = [
  '<?xml version="1.0" encoding="utf-8"?>',
  '<adaptive-icon xmlns:android="http://schemas.android.com/apk/res/android">',
  '  <background android:drawable="@drawable/ic_launcher_background" />',
  '  <foreground android:drawable="@drawable/ic_launcher_foreground" />',
  '  <monochrome android:drawable="@drawable/ic_launcher_monochrome" />',
  '</adaptive-icon>',
];

/** Creates round launcher icons, and the layers from which Android 8 and later composes the icon. */
export async function createAndroidAdaptiveFiles(
  request: SideFilesRequest,
  basePath: string,
  format: IconFormat = 'png',
): Promise<SideFile[]> {
  // The icon takes 2 × round(432 × 2/3 / 2) = 288 pixels of the 432, which leaves 72 on each side.
  const { foreground, background, monochrome } = await renderLayers(request, ADAPTIVE_LAYER_SIZE, format);
  return [
    ...createRoundIcons(request, basePath, format),
    { name: `${basePath}/drawable-nodpi/ic_launcher_foreground.${format}`, content: foreground },
    { name: `${basePath}/drawable-nodpi/ic_launcher_background.${format}`, content: background },
    { name: `${basePath}/drawable-nodpi/ic_launcher_monochrome.${format}`, content: monochrome },
    createTextFile(`${basePath}/mipmap-anydpi-v26/ic_launcher.xml`, ADAPTIVE_ICON_XML, 'application/xml'),
    createTextFile(`${basePath}/mipmap-anydpi-v26/ic_launcher_round.xml`, ADAPTIVE_ICON_XML, 'application/xml'),
  ];
}

function createRoundIcons(request: SideFilesRequest, basePath: string, format: IconFormat): SideFile[] {
  const icons = getPackIcons(request);
  return androidLegacyIconSpecs.flatMap(({ density }) => {
    // A density that the preset lacks, or has only in another format, gets no round icon. React
    // Native, for example, has no ldpi icon.
    const icon = icons.get(`${basePath}/${density}/ic_launcher.${format}`);
    return icon ? [{ name: `${basePath}/${density}/ic_launcher_round.${format}`, content: icon.content }] : [];
  });
}

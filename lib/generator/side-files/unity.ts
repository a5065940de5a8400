/*
 * Supplies a Unity project with the three adaptive icon layers, in the same size as for Android,
 * and with an editor script that is imported as raw text.
 */
import { ADAPTIVE_LAYER_SIZE } from './android';
import applyIconsScript from './GlimBraApplyIcons.cs?raw';
import { renderLayers } from './layers';
import type { SideFile, SideFilesRequest } from './types';

const ADAPTIVE_ICONS = 'Assets/GlimBra/Icons/Android/Adaptive';

export async function createUnityFiles(request: SideFilesRequest): Promise<SideFile[]> {
  // No format is passed, so the layers are png, as their fixed names require.
  const { foreground, background, monochrome } = await renderLayers(request, ADAPTIVE_LAYER_SIZE);
  return [
    { name: `${ADAPTIVE_ICONS}/foreground.png`, content: foreground },
    { name: `${ADAPTIVE_ICONS}/background.png`, content: background },
    { name: `${ADAPTIVE_ICONS}/monochrome.png`, content: monochrome },
    {
      name: 'Assets/GlimBra/Editor/GlimBraApplyIcons.cs',
      content: new Blob([applyIconsScript], { type: 'text/plain' }),
    },
  ];
}

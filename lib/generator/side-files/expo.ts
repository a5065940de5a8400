/*
 * Renders the adaptive icon layers for an Expo project and adds an example config that refers to
 * them. Files and config share one folder constant, but the file names are written out in both
 * places and must change together.
 */
import { renderLayers } from './layers';
import { createTextFile } from './text-file';
import type { SideFile, SideFilesRequest } from './types';

const ASSETS = 'assets/images';

/** An example that users copy into the app config of their project. */
const EXAMPLE_CONFIG = {
  expo: {
    icon: `./${ASSETS}/icon.png`,
    ios: { icon: `./${ASSETS}/icon.png` },
    android: {
      icon: `./${ASSETS}/icon.png`,
      adaptiveIcon: {
        foregroundImage: `./${ASSETS}/adaptive-icon.png`,
        monochromeImage: `./${ASSETS}/adaptive-icon-monochrome.png`,
        backgroundImage: `./${ASSETS}/adaptive-icon-background.png`,
        backgroundColor: '#FFFFFF',
      },
    },
  },
};

export async function createExpoFiles(request: SideFilesRequest): Promise<SideFile[]> {
  // The icon takes 2 × round(1024 × 2/3 / 2) = 682 pixels, so both margins are a whole 171.
  const { foreground, background, monochrome } = await renderLayers(request, 1024);
  return [
    { name: `${ASSETS}/adaptive-icon.png`, content: foreground },
    { name: `${ASSETS}/adaptive-icon-background.png`, content: background },
    { name: `${ASSETS}/adaptive-icon-monochrome.png`, content: monochrome },
    createTextFile('app-icon.config.example.json', [JSON.stringify(EXAMPLE_CONFIG, null, 2)], 'application/json'),
  ];
}

import type { Shell, ShellImage } from '@/desktop/shell/types';
import { getDesktopAssetPath } from '../../configuration';

type ImageShell = Pick<Shell, 'images'> & { readonly app: Pick<Shell['app'], 'platform'> };

/** An image that takes on the colour of the menu bar. */
const TEMPLATE_FILE = 'tray-template.png';

export async function createTrayImage({ app, images }: ImageShell): Promise<ShellImage> {
  const isMac = app.platform === 'darwin';
  const side = isMac ? 18 : 16;
  for (const file of [...(isMac ? [TEMPLATE_FILE] : []), 'tray-icon.png', 'app-icon.png']) {
    const image = await images.load(getDesktopAssetPath(file));
    if (image.isEmpty) continue;
    const icon = await image.resize({ width: side, height: side });
    icon.isTemplate = file === TEMPLATE_FILE;
    return icon;
  }
  console.warn('Glimbra tray icon assets could not be loaded.');
  return images.empty();
}

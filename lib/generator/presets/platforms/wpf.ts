import { createIcoBundleOnlySizes, createSingleDesktopPngSize, ICO_SIZES } from '../bundle-sizes';
import type { Platform } from '../platform';

export const wpf: Platform = {
  name: 'WPF',
  icon: 'lucide:panels-top-left',
  output: 'free',
  isOpaque: false,
  preset: {
    name: 'wpf',
    description: 'WPF application icon bundle with .ico output and high-res PNG companion',
    sizes: [...createSingleDesktopPngSize('Assets/AppIcon-512.png'), ...createIcoBundleOnlySizes('Assets/__bundle__')],
    bundledOutputs: [{ format: 'ico', filename: 'Assets/App.ico', includeSizes: ICO_SIZES }],
  },
};

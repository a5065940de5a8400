import { APPLE_ICONS, buildAndroidLegacySizes } from '../../preset-support/resources';
import { createDesktopBundleOnlySizes, ICO_SIZES } from '../bundle-sizes';
import type { Platform } from '../platform';
import { squareSize } from '../square-sizes';

const RESOURCES = 'Build/Android/res';
const GRAPHICS = 'Build/IOS/Resources/Graphics';

const graphic = (name: string, size: number) => squareSize(size, `${GRAPHICS}/${name}-${size}.png`);

/** Label in the editor's settings, file name. */
const assignments = [
  ['Default iPhone Icon', 'Default-iPhone-120.png'],
  ['iPhone App Store Icon', 'iPhone-App-180.png'],
  ['Default iPad Icon', 'Default-iPad-152.png'],
  ['iPad Pro App Store Icon', 'iPad-Pro-167.png'],
  ['Default iPhone Spotlight Icon', 'iPhone-Spotlight-120.png'],
  ['Default iPad Spotlight Icon', 'Default-Spotlight-80.png'],
  ['Default iPhone Settings Icon', 'iPhone-Settings-87.png'],
  ['Default iPad Settings Icon', 'Default-Settings-58.png'],
  ['Default iPhone Notification Icon', 'iPhone-Notification-60.png'],
  ['Default iPad Notification Icon', 'Default-Notification-40.png'],
  ['Marketing Icon', 'Marketing-1024.png'],
];

export const unreal: Platform = {
  name: 'Unreal',
  icon: 'simple-icons:unrealengine',
  output: 'whole',
  isOpaque: true,
  adaptiveIcon: { folder: RESOURCES },
  opaqueFiles: APPLE_ICONS,
  notes: [
    {
      name: `${GRAPHICS}/GlimBra-Assignments.txt`,
      lines: [
        'Unreal Engine iOS icon assignments',
        '',
        'Project Settings -> Platforms -> iOS',
        ...assignments.map(([label, filename]) => `- ${label}: ${GRAPHICS}/${filename}`),
      ],
    },
  ],
  markers: [{ paths: ['Config/DefaultEngine.ini'] }],
  preset: {
    name: 'unreal',
    description: 'Unreal Engine build resources for Android, iOS, Windows, and macOS',
    sizes: [
      ...buildAndroidLegacySizes(RESOURCES),
      squareSize(512, 'Build/Android/playstore.png'),
      graphic('Default-iPhone', 120),
      graphic('iPhone-App', 180),
      graphic('Default-iPad', 152),
      graphic('iPad-Pro', 167),
      graphic('Default-Spotlight', 80),
      graphic('iPhone-Spotlight', 120),
      graphic('Default-Settings', 58),
      graphic('iPhone-Settings', 87),
      graphic('Default-Notification', 40),
      graphic('iPhone-Notification', 60),
      graphic('Marketing', 1024),
      ...createDesktopBundleOnlySizes(),
    ],
    bundledOutputs: [
      { format: 'ico', filename: 'Build/Windows/Application.ico', includeSizes: ICO_SIZES },
      { format: 'icns', filename: 'Build/Mac/Application.icns' },
    ],
  },
};

// Small texts that tie the icons to a project, or tell the user how to.
import { createTextFile } from './text-file';

/**
 * Created once when the module loads, since the text depends on no request. `Icon` holds a name
 * without folder or extension, which desktops look up in the icon theme.
 */
export const flutterDesktopEntry = createTextFile('linux/share/applications/app_icon.desktop', [
  '[Desktop Entry]',
  'Type=Application',
  'Name=Your Flutter App',
  'Comment=Replace Name, Comment, Exec, and Icon with your Flutter Linux APPLICATION_ID values.',
  'Exec=your_flutter_binary',
  'Icon=app_icon',
  'Terminal=false',
  'Categories=Utility;',
]);

/**
 * The inner quotes belong to the script's syntax. The resource compiler embeds `app.ico` in the
 * executable under the given identifier.
 */
export const qtResourceScript = createTextFile('resources/app.rc', ['IDI_ICON1 ICON DISCARDABLE "app.ico"']);

/**
 * Used for the note's own path and for the paths listed in it, so that both name the same folder.
 */
const UNREAL_GRAPHICS = 'Build/IOS/Resources/Graphics';

/** Label in the editor's settings, file name */
const unrealAssignments = [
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

/**
 * Each pair becomes a line such as "- Marketing Icon:
 * Build/IOS/Resources/Graphics/Marketing-1024.png". The file names are plain text here, so a
 * renamed icon needs the same change in the list above.
 */
export const unrealAssignmentNote = createTextFile(`${UNREAL_GRAPHICS}/GlimBra-Assignments.txt`, [
  'Unreal Engine iOS icon assignments',
  '',
  'Project Settings -> Platforms -> iOS',
  ...unrealAssignments.map(([label, filename]) => `- ${label}: ${UNREAL_GRAPHICS}/${filename}`),
]);

/*
 * Writes a Contents.json for each AppIcon set folder that the platform defines. The builder of
 * each set gets the names of the scale 1 png icons in that folder, without the folder itself.
 */
import { applyExportPathOptions } from '../preset-support/export-metadata';
import {
  buildIosAppIconContentsJson,
  buildMacOSAppIconContentsJson,
  buildReactNativeIosAppIconContentsJson,
} from '../preset-support/resources';
import type { Platform } from '../presets';
import { getPackIcons } from './pack-icons';
import type { SideFile, SideFilesRequest } from './types';

/** Creates the descriptors of AppIcon sets, which list the images that the pack has for each set. */
export function createContentsJson(
  request: SideFilesRequest,
  { ios, iphone, mac }: NonNullable<Platform['appIconSets']>,
): SideFile[] {
  const icons = [...getPackIcons(request, 'png').keys()];
  const sets = [
    [ios, buildIosAppIconContentsJson],
    [iphone, buildReactNativeIosAppIconContentsJson],
    [mac, buildMacOSAppIconContentsJson],
  ] as const;
  return sets.flatMap(([folder, buildText]) => {
    if (folder === undefined) return [];
    // The slash keeps out folders whose names merely begin alike.
    const prefix = `${folder}/`;
    const filenames = icons.filter((name) => name.startsWith(prefix)).map((name) => name.slice(prefix.length));
    // The folder is adapted only here, after matching, because pack icons keep the preset's path,
    // such as `ios/__APP_NAME__/…`.
    return {
      name: `${applyExportPathOptions(folder, request.pathOptions)}/Contents.json`,
      content: new Blob([buildText(new Set(filenames))], { type: 'application/json' }),
    };
  });
}

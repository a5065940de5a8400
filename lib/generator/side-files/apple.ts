import { applyExportPathOptions, getReactNativeIosAppIconBasePath } from '../preset-support/export-metadata';
import { buildIosAppIconContentsJson, buildReactNativeIosAppIconContentsJson } from '../preset-support/resources';
import { getPackIcons } from './pack-icons';
import type { SideFile, SideFilesRequest } from './types';

/** The descriptor of an AppIcon set, naming the images that the pack has for it. */
export function createContentsJson(
  request: SideFilesRequest,
  folder: string,
  buildText: (filenames: ReadonlySet<string>) => string = buildIosAppIconContentsJson,
  iconFolder = folder,
): SideFile {
  const prefix = `${iconFolder}/`;
  const filenames = [...getPackIcons(request, 'png').keys()]
    .filter((name) => name.startsWith(prefix))
    .map((name) => name.slice(prefix.length));
  return {
    name: `${folder}/Contents.json`,
    content: new Blob([buildText(new Set(filenames))], { type: 'application/json' }),
  };
}

export function createReactNativeContentsJson(request: SideFilesRequest): SideFile {
  const iconFolder = getReactNativeIosAppIconBasePath();
  const folder = applyExportPathOptions(iconFolder, request.pathOptions);
  return createContentsJson(request, folder, buildReactNativeIosAppIconContentsJson, iconFolder);
}

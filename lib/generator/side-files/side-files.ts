/*
 * Collects the extra files of a preset according to its platform's settings: adaptive icons,
 * AppIcon descriptors, special files, then notes. `createSideFiles` may return rasters that are
 * still to be encoded, whereas `generatePresetExtraFiles` accepts icons as blobs and also returns
 * blobs.
 */
import { toBlob } from '../finishing';
import { getPlatform, type Platform } from '../presets';
import { createAndroidAdaptiveFiles } from './android';
import { createContentsJson } from './apple';
import { createExpoFiles } from './expo';
import { createGodotSvg } from './godot';
import { createTextFile } from './text-file';
import type { PresetExtraFile, PresetExtraFilesRequest, SideFile, SideFilesRequest } from './types';
import { createUnityFiles } from './unity';

type CreateSideFiles = (request: SideFilesRequest) => Promise<SideFile[]>;

/**
 * The key type covers each value of `specialFiles`, so a new value doesn't compile until it has a
 * creator here.
 */
const specialFileCreators: Readonly<Record<NonNullable<Platform['specialFiles']>, CreateSideFiles>> = {
  expo: createExpoFiles,
  godot: async (request) => [await createGodotSvg(request)],
  unity: createUnityFiles,
};

/** Creates the files that a preset adds to its icons, so that these can be used in a project without changes. */
export async function createSideFiles(request: SideFilesRequest): Promise<SideFile[]> {
  // Without a platform, the defaults apply and the result is an empty list.
  const { adaptiveIcon, appIconSets = {}, specialFiles, notes = [] } = getPlatform(request.presetName) ?? {};
  return [
    ...(adaptiveIcon ? await createAndroidAdaptiveFiles(request, adaptiveIcon.folder, adaptiveIcon.format) : []),
    ...createContentsJson(request, appIconSets),
    ...(specialFiles ? await specialFileCreators[specialFiles](request) : []),
    ...notes.map(({ name, lines }) => createTextFile(name, lines)),
  ];
}

export async function generatePresetExtraFiles(request: PresetExtraFilesRequest): Promise<PresetExtraFile[]> {
  // Pack icons carry their data as `content`, so the blob is passed on under that name.
  const icons = request.icons.map((icon) => ({ ...icon, content: icon.blob }));
  const files = await createSideFiles({ ...request, icons });
  // Files are converted concurrently, but `Promise.all` keeps their order.
  return Promise.all(files.map(async ({ name, content }) => ({ name, blob: await toBlob(content) })));
}

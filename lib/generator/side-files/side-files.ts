import { toBlob } from '../finishing';
import {
  buildMacOSAppIconContentsJson,
  NATIVE_IOS_APP_ICON_BASE_PATH,
  NATIVE_MACOS_APP_ICON_BASE_PATH,
} from '../preset-support/resources';
import { createAndroidAdaptiveFiles } from './android';
import { createContentsJson, createReactNativeContentsJson } from './apple';
import { createExpoFiles } from './expo';
import { createGodotSvg } from './godot';
import { flutterDesktopEntry, qtResourceScript, unrealAssignmentNote } from './notes';
import type { PresetExtraFile, PresetExtraFilesRequest, SideFile, SideFilesRequest } from './types';
import { createUnityFiles } from './unity';

type CreateSideFiles = (request: SideFilesRequest) => SideFile[] | Promise<SideFile[]>;

const creators: ReadonlyMap<string, CreateSideFiles> = new Map<string, CreateSideFiles>([
  ['android', (request) => createAndroidAdaptiveFiles(request, 'android/app/src/main/res')],
  ['ios', (request) => [createContentsJson(request, NATIVE_IOS_APP_ICON_BASE_PATH)]],
  ['macos', (request) => [createContentsJson(request, NATIVE_MACOS_APP_ICON_BASE_PATH, buildMacOSAppIconContentsJson)]],
  [
    'flutter',
    async (request) => [
      ...(await createAndroidAdaptiveFiles(request, 'android/app/src/main/res')),
      createContentsJson(request, 'ios/Runner/Assets.xcassets/AppIcon.appiconset'),
      createContentsJson(request, 'macos/Runner/Assets.xcassets/AppIcon.appiconset', buildMacOSAppIconContentsJson),
      flutterDesktopEntry,
    ],
  ],
  [
    'kotlin-compose',
    async (request) => [
      ...(await createAndroidAdaptiveFiles(request, 'androidApp/src/androidMain/res', 'webp')),
      createContentsJson(request, 'iosApp/iosApp/Assets.xcassets/AppIcon.appiconset'),
    ],
  ],
  [
    'ionic',
    async (request) => [
      ...(await createAndroidAdaptiveFiles(request, 'android/app/src/main/res')),
      createContentsJson(request, 'ios/App/App/Assets.xcassets/AppIcon.appiconset'),
    ],
  ],
  ['expo', createExpoFiles],
  [
    'xamarin',
    async (request) => [
      ...(await createAndroidAdaptiveFiles(request, 'Android/Resources')),
      createContentsJson(request, 'iOS/Assets.xcassets/AppIcon.appiconset'),
    ],
  ],
  [
    'react-native',
    async (request) => [
      ...(await createAndroidAdaptiveFiles(request, 'android/app/src/main/res')),
      createReactNativeContentsJson(request),
    ],
  ],
  ['qt', () => [qtResourceScript]],
  ['godot', async (request) => [await createGodotSvg(request)]],
  ['unity', createUnityFiles],
  [
    'unreal',
    async (request) => [...(await createAndroidAdaptiveFiles(request, 'Build/Android/res')), unrealAssignmentNote],
  ],
]);

/** What a preset's part of a pack holds beside its icons, so that they can be used in a project as they are. */
export async function createSideFiles(request: SideFilesRequest): Promise<SideFile[]> {
  return (await creators.get(request.presetName)?.(request)) ?? [];
}

export async function generatePresetExtraFiles(request: PresetExtraFilesRequest): Promise<PresetExtraFile[]> {
  const icons = request.icons.map((icon) => ({ ...icon, content: icon.blob }));
  const files = await createSideFiles({ ...request, icons });
  return Promise.all(files.map(async ({ name, content }) => ({ name, blob: await toBlob(content) })));
}

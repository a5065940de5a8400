import type { IconFormat } from '../processing-options';
import type { PackIcon, SideFilesRequest } from './types';

/** Returns the preset's own icons at scale 1, by name. When a name is repeated, the last icon counts. */
export function getPackIcons({ presetName, icons }: SideFilesRequest, format?: IconFormat): Map<string, PackIcon> {
  return new Map(
    icons
      .filter((icon) => icon.preset === presetName && icon.scale === 1 && (!format || icon.format === format))
      .map((icon) => [icon.name, icon]),
  );
}

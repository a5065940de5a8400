import type { IconFormat } from '../processing-options';
import type { PackIcon, SideFilesRequest } from './types';

/** The preset's own icons at scale 1, by name; of a repeated name the last one. */
export function getPackIcons({ presetName, icons }: SideFilesRequest, format?: IconFormat): Map<string, PackIcon> {
  return new Map(
    icons
      .filter((icon) => icon.preset === presetName && icon.scale === 1 && (!format || icon.format === format))
      .map((icon) => [icon.name, icon]),
  );
}

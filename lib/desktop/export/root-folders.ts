import { getPlatform, platforms } from '../../generator/presets';

/** The presets that write into a platform project, with the top-level folders they write to. */
export const DESKTOP_EXPORT_PROJECT_ROOT_FOLDERS: Readonly<Record<string, readonly string[]>> = Object.fromEntries(
  platforms.flatMap(({ preset, project }) => (project ? [[preset.name, project.folders]] : [])),
);

export const isProjectPreset = (preset: string): boolean => getPlatform(preset)?.project !== undefined;
